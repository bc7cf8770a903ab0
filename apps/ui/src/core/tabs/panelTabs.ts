import { enqueue, type PanelTab, type PanelTabType } from '@pelmor/contract';
import { bridge } from '../bridge';
import { cachedProject } from '../cache/cachedProject';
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
import { type Place, rememberPlaceOfMenu } from '../focus/rememberPlace';
import { focusTabContent } from '../focus/useTabFocusStore';
import { tabContentQuery } from './useActiveTabContent';
import { changesUnderWay } from './usePanelTabs';

const changeCachedTabs = (panelId: string, change: (list: PanelTabList) => PanelTabList): void => {
  getQueryClient().setQueryData<PanelTabList>(cacheKeys.panelTabs(panelId), (list) => list && change(list));
};

/** Shows a change at once, and takes it back when the core refuses it. */
async function changeFirst<Result>(
  panelId: string,
  apply: (list: PanelTabList) => PanelTabList,
  ask: () => Promise<Result>,
): Promise<Result> {
  const queryKey = cacheKeys.panelTabs(panelId);
  const before = getQueryClient().getQueryData<PanelTabList>(queryKey);
  const change = { panelId, project: cachedProject(), apply };
  changesUnderWay.add(change);
  changeCachedTabs(panelId, apply);
  try {
    return await ask();
  } catch (failure) {
    getQueryClient().setQueryData(queryKey, before);
    // What was remembered may be older than what the core knows by now.
    void refresh(queryKey);
    throw failure;
  } finally {
    changesUnderWay.delete(change);
  }
}

interface TabAddress {
  panelId: string;
  tabId: string;
}

/** Brings a tab to the front, unless the user has gone on in its panel. */
export async function activateTab({ panelId, tabId, place }: TabAddress & { place: Place }): Promise<void> {
  if (!place.claimPanel(panelId)) return;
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

async function keepPreviews(panelId: string, hasDraft: (tabId: string) => boolean): Promise<void> {
  for (const { id, pending } of cachedPanelTabs(panelId).tabs)
    if (pending && hasDraft(id)) await promotePendingTab({ panelId, tabId: id });
}

/** What has a draft is no preview any more: the next one would take its place, and the text would go with it. */
export const keepEditedPreviews = (): unknown =>
  useEditorStore.subscribe(({ unsaved }, before) => {
    if (unsaved !== before.unsaved) void keepPreviews('main', (id) => unsaved[id] !== undefined);
  });

interface AddedTo {
  panelId: string;
  tab: PanelTab;
  /** Where the user was when they asked for the tab: `rememberPlace()`, called before anything was waited for. */
  place: Place;
}

export interface AddedTab {
  tabId: string;
  /** False when the user had gone on in the panel: the tab then waits in the background. */
  isShown: boolean;
}

/** As the core does it: the preview that shows takes the place of the last one. */
function withShown(list: PanelTabList, added: PanelTab): PanelTabList {
  const tabs = list.tabs ?? [];
  const shown = tabs.find(({ id }) => id === added.id) ?? added;
  const staying = tabs.filter((tab) => tab === shown || !(shown.pending && tab.pending));
  return { ...list, tabs: staying.includes(shown) ? staying : [...staying, shown], activeTabId: shown.id };
}

const askForTab = ({ panelId, tab, place }: AddedTo) =>
  bridge.state.addPanelTab(panelId, tab, place.project ?? undefined);

/**
 * Adds a tab, or finds the one that already shows the same file or extension. Once it has something to show, it comes to
 * the front, unless the user has gone on in the panel.
 */
export async function addPanelTab(added: AddedTo, asked = askForTab(added)): Promise<AddedTab> {
  const { panelId, tab, place } = added;
  const { tabId } = await asked;
  const addedTab = { ...tab, id: tabId };
  const content = tabContentQuery(panelId, addedTab);
  // Its text may have been read long ago. The tab shows without waiting for the new one.
  if (getQueryClient().getQueryData(content.queryKey)) void refresh(content.queryKey);
  // Until then the last text stays in sight, and what is typed there belongs to it.
  else await getQueryClient().prefetchQuery(content);
  // What was typed last may only now become a draft.
  await keepPreviews(panelId, (id) => draftOf(id) !== undefined);
  const isShown = place.claimPanel(panelId);
  if (isShown) {
    await changeFirst(
      panelId,
      (list) => withShown(list, addedTab),
      () => bridge.state.activatePanelTab(panelId, tabId),
    );
  }
  const refreshed = refresh(cacheKeys.panelTabs());
  if (!isShown) await refreshed;
  return { tabId, isShown };
}

/** As `addPanelTab`, for a tab that the user goes on in. */
export async function openPanelTab(added: AddedTo): Promise<AddedTab> {
  const asked = askForTab(added);
  // The keyboard is there as soon as the tab shows.
  if (added.place.isUnchanged()) focusTabContent(asked.then(({ tabId }) => tabId));
  return addPanelTab(added, asked);
}

/** Shows the main panel's tab of a type that exists once, adding it when there is none. */
export async function showTab(type: PanelTabType, title: string, place: Place): Promise<string> {
  const open = cachedPanelTabs('main').tabs.find((tab) => tab.type === type);
  const tab = open ?? { id: crypto.randomUUID(), type, title, source: null };
  if (!open) return (await openPanelTab({ panelId: 'main', tab, place })).tabId;
  if (place.isUnchanged()) focusTabContent(open.id);
  await activateTab({ panelId: 'main', tabId: open.id, place });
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
  rememberPlaceOfMenu();
  // What is typed until the copy has come belongs to the original alone.
  const draft = draftOf(tabId);
  // A draft that is just being saved will be in the file that is copied.
  await enqueue(tabId, async () => {});
  const isKnown = hasLoadedText(tabId);
  const [text, hash] = [loadedText(tabId), await loadedHash(tabId)];
  const copy = await bridge.state.duplicatePanelTab(panelId, tabId);
  if (draft !== undefined && draft !== text) {
    // The copy's draft rests on the same text.
    if (isKnown) setLoadedText(copy.tabId, text ?? null, hash);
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

/**
 * For tabs that the core brings to the front as it makes them: the one that shows stays, if the user has gone on in its
 * panel.
 */
export async function keepingShownTab<Made>(
  panelId: string,
  place: Place,
  make: Promise<Made>,
): Promise<Made> {
  const made = await make;
  const { activeTabId } = cachedPanelTabs(panelId);
  const isSameProject = cachedProject() === place.project;
  if (!place.claimPanel(panelId) && isSameProject && activeTabId)
    await bridge.tab.activate(panelId, activeTabId);
  return made;
}

/** Opens a terminal in the bottom panel; `shell` is one of the shells that the core lists. */
export async function newTerminalTab(place: Place, shell?: string) {
  const panelId = 'bottom';
  const creating = bridge.terminal.new(panelId, shell);
  if (place.isUnchanged()) focusTabContent(creating.then(({ tabId }) => tabId));
  const created = await keepingShownTab(panelId, place, creating);
  await refresh(cacheKeys.panelTabs(panelId), cacheKeys.tabContent(panelId, created.tabId));
  return created;
}
