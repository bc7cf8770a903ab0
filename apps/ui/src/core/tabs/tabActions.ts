import type { PanelTab } from '@pelmor/contract';
import { emitPluginEvent } from '../../plugins/pluginEvents';
import { cachedActiveTab, cachedPanelTabs, type PanelId } from '../cache/cachedTabs';
import { focusedPanel } from '../focus/focusedPanel';
import { focusMainPanel } from '../focus/focusMainPanel';
import { onceTypingPauses, type Place, rememberPlace } from '../focus/rememberPlace';
import { focusTabContent } from '../focus/useTabFocusStore';
import { forgetPanelStateOfTab } from '../panels/panelStates';
import { usePanelStore } from '../panels/usePanelStore';
import { confirmCloseWithUnsavedChanges } from './confirmCloseWithUnsavedChanges';
import { activateTab, closeTab, closeTabs, reorderTabs } from './panelTabs';

// What the tab bars and their keys do. The keyboard always goes where the tab went.

export async function showTabOf(panelId: PanelId, tab: PanelTab): Promise<void> {
  const place = rememberPlace();
  focusTabContent(tab.id);
  await activateTab({ panelId, tabId: tab.id, place });
}

/** As `showTabOf`, for a click on the tab, which plugins are told of. */
export async function clickTab(panelId: PanelId, tab: PanelTab): Promise<void> {
  const previous = cachedActiveTab(panelId);
  const shown = showTabOf(panelId, tab);
  emitPluginEvent('tab:changed', {
    tabId: tab.id,
    title: tab.title,
    type: tab.type,
    previousTabId: previous?.id ?? null,
    previousTitle: previous?.title ?? null,
    previousType: previous?.type ?? null,
  });
  await shown;
}

/** Whoever went elsewhere while the tab closed, to a search perhaps, goes on there. */
function isFocusFree(closedIds: string[]): boolean {
  const focused = document.activeElement;
  const place = focused?.closest<HTMLElement>('[data-tab-id], [data-tab]')?.dataset;
  const isInClosed = closedIds.includes(place?.tabId ?? place?.tab ?? '');
  return !focused || isInClosed || focused.matches('body, #main-editor, [role=tabpanel]');
}

function followClosedTabs(panelId: PanelId, tabIds: string[], place: Place): void {
  tabIds.forEach(forgetPanelStateOfTab);
  if (panelId === 'bottom' && cachedPanelTabs(panelId).tabs.length === 0)
    usePanelStore.getState().closeBottomPanel();
  const goOn = () => {
    if (!isFocusFree(tabIds)) return;
    const { activeTabId } = cachedPanelTabs(panelId);
    if (activeTabId) focusTabContent(activeTabId);
    else focusMainPanel();
  };
  if (place.isUnchanged()) goOn();
  else onceTypingPauses(goOn);
}

/**
 * What is typed from now on is meant for the tab that shows next, or for the closing one if the user keeps it. There it
 * would be lost with the tab.
 */
function typeIntoNext(panelId: PanelId, closingIds: string[], closed: Promise<unknown>): void {
  if (!isFocusFree(closingIds)) return;
  const { tabs } = cachedPanelTabs(panelId);
  const next = closed.then(() => {
    const { activeTabId } = cachedPanelTabs(panelId);
    // Another project's tabs may show by now.
    return tabs.find(({ id }) => id === activeTabId)?.id;
  });
  focusTabContent(next);
}

/** The core asks about documents, since it may know a draft that the page doesn't. */
const mayClose = async (tab: PanelTab | undefined): Promise<boolean> =>
  !tab || tab.type === 'document' || confirmCloseWithUnsavedChanges(tab);

/** Closes a tab, unless the user keeps it when asked about unsaved text. An empty bottom panel shuts. */
export async function closePanelTab(panelId: PanelId, tabId: string): Promise<void> {
  const place = rememberPlace();
  if (!(await mayClose(cachedPanelTabs(panelId).tabs.find(({ id }) => id === tabId)))) return;
  const closing = closeTab({ panelId, tabId });
  typeIntoNext(panelId, [tabId], closing);
  if (await closing) followClosedTabs(panelId, [tabId], place);
}

export async function closePanelTabs(panelId: PanelId, tabs: PanelTab[]): Promise<void> {
  const place = rememberPlace();
  const closing: { tabId: string }[] = [];
  for (const tab of tabs) if (await mayClose(tab)) closing.push({ tabId: tab.id });
  const answer = closeTabs({ panelId, tabs: closing });
  const closingIds = closing.map(({ tabId }) => tabId);
  typeIntoNext(panelId, closingIds, answer);
  const { closedTabs } = await answer;
  if (closedTabs.length > 0)
    followClosedTabs(
      panelId,
      closedTabs.map(({ tabId }) => tabId),
      place,
    );
}

/** Shows the tab that many places on, going round at the ends. */
export async function showNeighbour(step: 1 | -1): Promise<void> {
  const panelId = focusedPanel();
  const { tabs, activeTabId } = cachedPanelTabs(panelId);
  const place = tabs.findIndex(({ id }) => id === activeTabId);
  const next = place < 0 ? undefined : tabs.at((place + step) % tabs.length);
  if (next) await showTabOf(panelId, next);
}

export async function moveActiveTab(step: 1 | -1): Promise<void> {
  const panelId = focusedPanel();
  const { tabs, activeTabId } = cachedPanelTabs(panelId);
  const place = tabs.findIndex(({ id }) => id === activeTabId);
  const moved = tabs[place];
  const target = place + step;
  if (!moved || target < 0 || target >= tabs.length) return;
  await reorderTabs({ panelId, tabs: tabs.toSpliced(place, 1).toSpliced(target, 0, moved) });
}
