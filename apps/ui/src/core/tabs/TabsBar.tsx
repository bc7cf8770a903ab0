/*
 * Lays out a panel's tabs in a bar that scrolls sideways, with a list of all tabs at its end. It
 * gathers the state that single tabs don't know, such as the active id, drafts, the project lock,
 * folders and dragging, and hands each tab its share. One check for unsaved drafts feeds the
 * marks, the dragging and the list, so they agree. Two effects work on the bar's element directly:
 * one turns the wheel sideways, the other keeps the active tab in sight.
 */
import type { PanelTab } from '@pelmor/contract';
import { type ReactNode, type RefObject, useEffect, useRef } from 'react';
import { useShallow } from 'zustand/react/shallow';
import type { PanelId } from '../cache/cachedTabs';
import { useEditorStore } from '../drafts/useEditorStore';
import { moveFocusInTabList } from '../elements/moveFocusInTabList';
import { useFocusedPanel } from '../focus/focusedPanel';
import { isMac } from '../helpers/isMac';
import { useProjectLock } from '../project/useProjectLock';
import { useSettings } from '../settings/useSettings';
import { AllTabsList } from './AllTabsList';
import { EditorTab } from './EditorTab';
import { getTabFolders } from './getTabFolders';
import { getTabTitle } from './getTabTitle';
import { TabMenu } from './TabMenu';
import { usePanelTabs } from './usePanelTabs';
import { useTabDragging } from './useTabDragging';

/** Elsewhere than on macOS, a wheel that turns up and down moves the bar sideways. */
function useSidewaysWheel(bar: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    const element = bar.current;
    if (isMac || !element) return;
    const scroll = (event: WheelEvent) => {
      // A turn with deltaY 40 and deltaX 5 counts as vertical: its default is stopped and the bar
      // moves by 80 pixels. Where both are equal it counts as sideways.
      const isVertical = Math.abs(event.deltaY) > Math.abs(event.deltaX);
      if (isVertical) event.preventDefault();
      element.scrollLeft += isVertical ? event.deltaY * 2 : event.deltaX;
    };
    // Added by hand, because React listens to the wheel passively, and a passive listener can't
    // prevent the default.
    element.addEventListener('wheel', scroll, { passive: false });
    return () => element.removeEventListener('wheel', scroll);
  }, [bar]);
}

/** With saving at every change, no file stays unsaved long enough to speak of. */
function useIsUnsaved(): (tab: PanelTab) => boolean {
  const { settings } = useSettings();
  // Only which tabs have a draft: the drafts themselves change with every key.
  const unsavedIds = useEditorStore(useShallow(({ unsaved }) => Object.keys(unsaved)));
  // Falsy until the settings have loaded, so up to then every draft counts as unsaved.
  const savesAtOnce = settings?.editor.auto_save && settings.editor.auto_save_delay === 0;
  // Saving at once hides the mark only for a document with a file. One without a source has
  // nowhere to be saved to and stays marked.
  return ({ id, type, source }) => type === 'document' && unsavedIds.includes(id) && !(savesAtOnce && source);
}

/** A panel's tabs. */
export function TabsBar({ panel }: { panel: PanelId }): ReactNode {
  const { data } = usePanelTabs(panel);
  // An empty list stands in while the data loads: the bar is drawn without tabs, and the list of
  // all tabs is left out.
  const tabs = data?.tabs ?? [];
  const activeTabId = data?.activeTabId ?? null;
  const isFocused = useFocusedPanel() === panel;
  const isUnsaved = useIsUnsaved();
  // In a locked project a document with a file shows the lock even if it has a draft, since the
  // lock is tested first. A document without a file can still show as unsaved.
  const { locked } = useProjectLock();
  const folders = getTabFolders(tabs);
  const { draggedId, hovered, propertiesOf } = useTabDragging(panel, tabs);
  const bar = useRef<HTMLDivElement>(null);
  useSidewaysWheel(bar);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the active tab may have moved out of sight with the rest.
  useEffect(() => {
    const element = bar.current;
    // The selected element is the inner button. Its parent is the tab's whole box, so the close
    // button is scrolled into view too.
    const active = element?.querySelector('[aria-selected="true"]')?.parentElement;
    if (!element || !active) return;
    // Called once at the start, and again whenever the bar has more room or less, or the font another size.
    const observer = new ResizeObserver(() => active.scrollIntoView({ block: 'nearest', inline: 'nearest' }));
    // Both are watched: the bar for a change of room, the tab for a change of its own width, as
    // when its title grows.
    observer.observe(element);
    observer.observe(active);
    // Runs before the effect starts again, so a tab that is no longer active stops pulling the bar
    // back to itself.
    return () => observer.disconnect();
  }, [activeTabId, tabs.length]);

  return (
    <div data-panel={panel} className="flex h-8 min-w-0 flex-1 items-center self-start">
      <TabMenu panelId={panel} tabs={tabs}>
        <div
          ref={bar}
          role="tablist"
          aria-label={panel === 'main' ? 'Open tabs' : 'Terminals'}
          onKeyDown={moveFocusInTabList}
          className="flex h-full min-w-0 overflow-x-auto [scrollbar-width:none]"
        >
          {tabs.map((tab) => (
            <EditorTab
              key={tab.id}
              panelId={panel}
              tab={tab}
              isActive={tab.id === activeTabId}
              isFocused={isFocused}
              folder={folders.get(tab.id)}
              mark={
                locked && tab.type === 'document' && tab.source ? 'locked' : isUnsaved(tab) ? 'unsaved' : null
              }
              isDragged={tab.id === draggedId}
              dropSide={tab.id === hovered?.id ? hovered.side : null}
              dragging={propertiesOf(tab, getTabTitle(tab), isUnsaved(tab))}
            />
          ))}
        </div>
      </TabMenu>
      {tabs.length > 0 && (
        <div className="ml-auto">
          <AllTabsList
            panelId={panel}
            tabs={tabs}
            folders={folders}
            activeTabId={activeTabId}
            isUnsaved={isUnsaved}
          />
        </div>
      )}
    </div>
  );
}
