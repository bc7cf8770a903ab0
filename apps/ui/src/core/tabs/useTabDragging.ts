/*
 * Lets a tab be dragged by mouse to another place in its own bar. The hook remembers which tab is
 * dragged and which half of which other tab the pointer is over, and hands out the handlers that
 * keep both up to date. A drop works out the new order, waits until it has been applied, and only
 * then activates the moved tab.
 */
import type { PanelTab } from '@pelmor/contract';
import { type DragEvent, useState } from 'react';
import type { PanelId } from '../cache/cachedTabs';
import { rememberPlace } from '../focus/rememberPlace';
import { activateTab, reorderTabs } from './panelTabs';

export type DropSide = 'left' | 'right';

/** The list with one tab moved beside another. */
export function moveBeside<Tab extends { id: string }>(
  tabs: Tab[],
  movedId: string,
  targetId: string,
  side: DropSide,
): Tab[] {
  const moved = tabs.find(({ id }) => id === movedId);
  const others = tabs.filter((tab) => tab !== moved);
  // Counted after the moved tab is out, so a move to the right needs no correction: with a, b, c,
  // putting a right of b leaves b, c, finds b at 0 and inserts at 1, giving b, a, c.
  const target = others.findIndex(({ id }) => id === targetId);
  // Also the way out when a tab is dropped on itself, as it is then missing from the others.
  if (!moved || target < 0) return tabs;
  return others.toSpliced(side === 'right' ? target + 1 : target, 0, moved);
}

const sideOf = ({ clientX, currentTarget }: DragEvent): DropSide => {
  const { left, width } = currentTarget.getBoundingClientRect();
  return clientX < left + width / 2 ? 'left' : 'right';
};

/** A small label in place of a picture of the whole tab. */
function showLabel({ dataTransfer }: DragEvent, title: string, isUnsaved: boolean): void {
  const label = document.createElement('div');
  label.className =
    'fixed -top-96 left-0 flex items-center gap-1.5 rounded border border-border bg-overlay px-2 py-1 text-text';
  if (isUnsaved) {
    const dot = document.createElement('span');
    dot.className = 'size-1.5 rounded-full bg-accent';
    label.append(dot);
  }
  label.append(title);
  document.body.append(label);
  dataTransfer.setDragImage(label, -12, 8);
  // The browser takes its picture after this handler.
  setTimeout(() => label.remove());
}

/** Moves a tab within its bar by mouse. */
export function useTabDragging(panelId: PanelId, tabs: PanelTab[]) {
  const [draggedId, setDraggedId] = useState<string | null>(null);
  const [hovered, setHovered] = useState<{ id: string; side: DropSide } | null>(null);
  const reset = () => {
    setDraggedId(null);
    setHovered(null);
  };

  const propertiesOf = (tab: PanelTab, title: string, isUnsaved: boolean) => ({
    draggable: true,
    onDragStart: (event: DragEvent) => {
      event.dataTransfer.effectAllowed = 'move';
      showLabel(event, title, isUnsaved);
      setDraggedId(tab.id);
    },
    onDragOver: (event: DragEvent) => {
      // Without preventDefault the browser refuses the drop, so whatever wasn't picked up in this
      // bar can't land here.
      if (!draggedId || draggedId === tab.id) return;
      event.preventDefault();
      event.dataTransfer.dropEffect = 'move';
      const side = sideOf(event);
      // This event keeps firing while the pointer rests, so state changes only with the tab or the
      // half.
      if (hovered?.id !== tab.id || hovered.side !== side) setHovered({ id: tab.id, side });
    },
    onDragLeave: ({ currentTarget, relatedTarget }: DragEvent) => {
      // Moving onto a child of the tab also fires this event, and the marker must survive that.
      if (!currentTarget.contains(relatedTarget as Node | null)) setHovered(null);
    },
    onDrop: async (event: DragEvent) => {
      // The state changes with the next render, so draggedId below still holds the dragged tab.
      reset();
      if (!draggedId || draggedId === tab.id) return;
      event.preventDefault();
      const place = rememberPlace();
      await reorderTabs({ panelId, tabs: moveBeside(tabs, draggedId, tab.id, sideOf(event)) });
      await activateTab({ panelId, tabId: draggedId, place });
    },
    onDragEnd: reset,
  });
  return { draggedId, hovered, propertiesOf };
}
