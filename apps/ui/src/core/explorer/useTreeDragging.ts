import type { TreeInstance } from '@headless-tree/core';
import type { FileTreeNode } from '@pelmor/contract';
import { type DragEvent, useRef, useState } from 'react';
import { isOsFilesDrag, isTreeNodeDrag } from './dropFiles';
import { collapseAll } from './folders';
import { useExplorerStore } from './useExplorerStore';
import { folderOfRow, type TreeRow } from './useTreeRows';

type Tree = TreeInstance<FileTreeNode>;

const HIGHLIGHT_MS = 600;

/** The row in which something happened; undefined in the space that has no rows. */
export function rowAt(tree: Tree, target: EventTarget): TreeRow | undefined {
  const path =
    target instanceof Element ? target.closest<HTMLElement>('[data-path]')?.dataset.path : undefined;
  return path === undefined ? undefined : tree.getItemInstance(path);
}

/** The event also comes for every row and label that is left. */
function isOver({ clientX, clientY, currentTarget }: DragEvent): boolean {
  const { left, right, top, bottom } = currentTarget.getBoundingClientRect();
  return clientX > left && clientX < right && clientY > top && clientY < bottom;
}

/** Forgets over which row something is dragged. */
function clearDragTarget(tree: Tree): void {
  if (!tree.getDragTarget()) return;
  tree.getDataRef<{ lastDragCode?: string }>().current.lastDragCode = undefined;
  tree.applySubStateUpdate('dnd', (dragging) => ({ ...dragging, dragTarget: undefined }));
}

/** What dragging does, for the tree's container; and the folder that a drop would go to now. */
export function useTreeDragging(tree: Tree, root: string) {
  const [isOverRoot, setIsOverRoot] = useState(false);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const highlightRoot = (isOn: boolean) => {
    clearTimeout(timer.current);
    // No event tells that a drag from outside has ended elsewhere.
    if (isOn) timer.current = setTimeout(() => setIsOverRoot(false), HIGHLIGHT_MS);
    setIsOverRoot(isOn);
  };
  const target = tree.getDragTarget();
  const dropFolder = target ? folderOfRow(target.item, root) : isOverRoot ? root : null;

  const handlers = {
    onDragStart: (event: DragEvent) => rowAt(tree, event.target)?.getProps().onDragStart(event),
    onDragEnd: (event: DragEvent) => rowAt(tree, event.target)?.getProps().onDragEnd(event),
    onDragEnter: (event: DragEvent) => {
      event.preventDefault();
      const path = rowAt(tree, event.target)?.getId();
      // So that the folder's own entries stay in view.
      if (path && isOsFilesDrag(event) && useExplorerStore.getState().expanded.includes(path)) {
        collapseAll(path, { includeSelf: false });
      }
    },
    onDragOver: (event: DragEvent) => {
      const row = rowAt(tree, event.target);
      if (row) return row.getProps().onDragOver(event);
      if (!isOsFilesDrag(event) && !isTreeNodeDrag(event)) return;
      event.preventDefault();
      clearDragTarget(tree);
      highlightRoot(true);
    },
    onDragLeave: (event: DragEvent) => {
      if (isOver(event)) return;
      clearDragTarget(tree);
      highlightRoot(false);
    },
    onDrop: (event: DragEvent) => {
      highlightRoot(false);
      (rowAt(tree, event.target)?.getProps() ?? tree.getContainerProps()).onDrop(event);
    },
  };
  return { dropFolder, handlers };
}
