import { enqueue, type PanelTab, type PanelTabType } from '@pelmor/contract';
import { bridge } from '../bridge';
import { cachedPanelTabs, type PanelTabList } from '../cache/cachedTabs';
import { cacheKeys } from '../cache/cacheKeys';
import { getQueryClient } from '../cache/queryClient';
import { refresh } from '../cache/refresh';
import {
  draftOf,
  forgetText,
  hasLoadedText,
  loadedHash,
  loadedText,
  setLoadedText,
} from '../drafts/openTexts';
import { useEditorStore } from '../drafts/useEditorStore';
import { commitFocusedField } from '../focus/commitFocusedField';
import { focusTabContent } from '../focus/useTabFocusStore';

const changeCachedTabs = (panelId: string, change: (list: PanelTabList) => PanelTabList): void => {
  getQueryClient().setQueryData<PanelTabList>(cacheKeys.panelTabs(panelId), (list) => list && change(list));
};

/** Shows a change at once, and takes it back when the core refuses it. */
async function changeFirst<Result>(
  panelId: string,
  change: (list: PanelTabList) => PanelTabList,
  ask: () => Promise<Result>,
): Promise<Result> {
  const queryKey = cacheKeys.panelTabs(panelId);
  await getQueryClient().cancelQueries({ queryKey });
  const before = getQueryClient().getQueryData<PanelTabList>(queryKey);
  changeCachedTabs(panelId, change);
  try {
    return await ask();
  } catch (failure) {
    getQueryClient().setQueryData(queryKey, before);
    // What was remembered may be older than what the core knows by now.
    void refresh(queryKey);
    throw failure;
  }
}

interface TabAddress {
  panelId: string;
  tabId: string;
}

export async function activateTab({ panelId, tabId }: TabAddress): Promise<void> {
  await changeFirst(
    panelId,
    (list) => ({ ...list, activeTabId: tabId }),
    () => bridge.tab.activate(panelId, tabId),
  );
  await refresh(cacheKeys.panelTabs(panelId));
}

export async function promotePendingTab({ panelId, tabId }: TabAddress): Promise<void> {
  const keep = (tab: PanelTab) => (tab.id === tabId ? { ...tab, pending: false } : tab);
  await changeFirst(
    panelId,
    (list) => ({ ...list, tabs: list.tabs?.map(keep) ?? null }),
    () => bridge.state.promotePendingTab(panelId, tabId),
  );
  await refresh(cacheKeys.panelTabs(panelId));
}

interface AddedTo {
  panelId: string;
  tab: PanelTab;
  /** The one that the user sees, where that may just be changing. */
  project?: string;
}

/** Adds a tab, or finds the one that already shows the same file or extension, and activates it. */
export async function addPanelTab({ panelId, tab, project }: AddedTo): Promise<string> {
  const { tabId } = await bridge.state.addPanelTab(panelId, tab, project);
  await bridge.state.activatePanelTab(panelId, tabId);
  // Its text may have been read long ago. The tab shows without waiting for the new one.
  void refresh(cacheKeys.tabContent(panelId, tabId));
  await refresh(cacheKeys.panelTabs());
  return tabId;
}

/** As `addPanelTab`, for a tab that the user goes on in. */
export async function openPanelTab(added: AddedTo): Promise<string> {
  const opened = addPanelTab(added);
  focusTabContent(opened);
  return opened;
}

/** Shows the main panel's tab of a type that exists once, adding it when there is none. */
export async function showTab(type: PanelTabType, title: string): Promise<string> {
  const open = cachedPanelTabs('main').tabs.find((tab) => tab.type === type);
  const tab = open ?? { id: crypto.randomUUID(), type, title, source: null };
  focusTabContent(tab.id);
  if (!open) return addPanelTab({ panelId: 'main', tab });
  await activateTab({ panelId: 'main', tabId: open.id });
  return open.id;
}

interface ClosedTab extends TabAddress {
  /** About this the core asks; what was typed into the tab, when absent. */
  unsavedContent?: string;
}

async function withDraft<Tab extends Omit<ClosedTab, 'panelId'>>(tab: Tab) {
  commitFocusedField();
  // Closed right after Mod+S, the tab would ask about the text that is being saved.
  await enqueue(tab.tabId, async () => {});
  const unsavedContent = tab.unsavedContent ?? draftOf(tab.tabId);
  return { ...tab, unsavedContent, loadedHash: await loadedHash(tab.tabId) };
}

function forgetTab({ panelId, tabId }: TabAddress): void {
  forgetText(tabId);
  getQueryClient().removeQueries({ queryKey: cacheKeys.tabContent(panelId, tabId) });
}

/** False when the user kept the tab. */
export async function closeTab(tab: ClosedTab): Promise<boolean> {
  const { panelId, tabId, unsavedContent, loadedHash } = await withDraft(tab);
  const answer = await bridge.state.closePanelTab(panelId, tabId, unsavedContent, loadedHash);
  if (answer.canceled || !answer.panelId) return false;
  changeCachedTabs(panelId, (list) => {
    const place = list.tabs?.findIndex(({ id }) => id === tabId) ?? -1;
    const tabs = list.tabs?.filter(({ id }) => id !== tabId) ?? [];
    // As the core chooses it: another tab, shown for a moment, would only flicker.
    const neighbour = tabs[place] ?? tabs.at(-1);
    const activeTabId = list.activeTabId === tabId ? (neighbour?.id ?? null) : list.activeTabId;
    return { ...list, tabs, activeTabId };
  });
  await refresh(cacheKeys.panelTabs(panelId));
  forgetTab({ panelId, tabId });
  return true;
}

export async function closeTabs({ panelId, tabs }: { panelId: string; tabs: Omit<ClosedTab, 'panelId'>[] }) {
  const answer = await bridge.state.closePanelTabs(panelId, await Promise.all(tabs.map(withDraft)));
  if (answer.closedTabs.length > 0) await refresh(cacheKeys.panelTabs(panelId));
  answer.closedTabs.forEach(forgetTab);
  return answer;
}

export async function duplicateTab({ panelId, tabId }: TabAddress): Promise<void> {
  const copy = await bridge.state.duplicatePanelTab(panelId, tabId);
  const draft = draftOf(tabId);
  if (draft !== undefined) {
    // The copy's draft rests on the same text.
    if (hasLoadedText(tabId)) setLoadedText(copy.tabId, loadedText(tabId) ?? null, await loadedHash(tabId));
    useEditorStore.getState().setUnsaved(copy.tabId, draft);
  }
  await refresh(cacheKeys.panelTabs(panelId));
}

export async function reorderTabs({ panelId, tabs }: { panelId: string; tabs: PanelTab[] }): Promise<void> {
  await changeFirst(
    panelId,
    (list) => ({ ...list, tabs }),
    () => bridge.state.reorderTabs(panelId, tabs),
  );
  await refresh(cacheKeys.panelTabs(panelId));
}

export async function reloadTabContent({ panelId, tabId, source }: TabAddress & { source: string | null }) {
  await useEditorStore.getState().reloadFunctions[tabId]?.();
  await refresh(cacheKeys.tabContent(panelId, tabId, source));
}

/** Opens a terminal in a panel; `shell` is one of the shells that the core lists. */
export async function newTerminalTab(request: string | { panelId: string; shell?: string }) {
  const { panelId, shell } = typeof request === 'string' ? { panelId: request } : request;
  const creating = bridge.terminal.new(panelId, shell);
  focusTabContent(creating.then(({ tabId }) => tabId));
  const created = await creating;
  await refresh(cacheKeys.panelTabs(panelId), cacheKeys.tabContent(panelId, created.tabId));
  return created;
}
