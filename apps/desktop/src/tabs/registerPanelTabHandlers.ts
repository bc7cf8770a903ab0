/*
 * Answers the page's requests about the tabs in a panel. Typically a handler gets the layout from
 * `tabLayout`, together with a `save` for the window's state, changes that layout in place and
 * then awaits `save`, so a step that throws leaves the save undone. A tab with `pending` set is a
 * preview: adding or activating another one clears it away unless it holds a draft, though the
 * active preview stays until the new one is activated. Replies to changes carry ids, because a
 * request can end at a tab that was there before.
 */
import { randomUUID } from 'node:crypto';
import { stat } from 'node:fs/promises';
import { type AddedTab, type PanelTab, panelTabChannels, type TabAddress } from '@pelmor/contract';
import type { IpcEvent, ShellWindow } from '@pelmor/shell';
import { pathExists } from '../disk/pathExists';
import { registerChannels } from '../ipc/registerChannels';
import { shell } from '../shell';
import { readAutosave } from '../windows/autosave';
import {
  activateTabInLayout,
  addTabToPanel,
  currentLayout,
  findCustomTabInPanel,
  findPanelActiveTabId,
  findPanelTabs,
  findTabById,
  findTabInPanel,
  layoutOf,
  panelsOf,
  removePendingTab,
  reorderTabs,
} from '../windows/layout';
import { projectOf } from '../windows/projectOf';
import { getAppState, windowManager } from '../windows/windowManager';
import { closeTab, type UnsavedText } from './closeTab';
import { duplicateTab } from './duplicateTab';
import { tabLayout } from './tabLayout';

export function registerPanelTabHandlers(): void {
  registerChannels(panelTabChannels, {
    'state:getPanelTabs': (event, panelId) => {
      const layout = layoutOf(getAppState(event), projectOf(event));
      return { tabs: findPanelTabs(layout, panelId), activeTabId: findPanelActiveTabId(layout, panelId) };
    },
    'state:addPanelTab': addPanelTab,
    'state:activatePanelTab': async (event, panelId, tabId) => {
      const missing = 'No layout found to activate tab.';
      const { layout } = tabLayout(event, missing, tabId);
      // Other previews go before the switch, while this one is named as the tab to stay and
      // remains a preview.
      if (findTabById(layout, panelId, tabId)?.pending) await removePreviews(layout, panelId, tabId);
      return activateTab(event, panelId, tabId, missing);
    },
    'tab:activate': (event, panelId, tabId) =>
      activateTab(event, panelId, tabId, 'No layout found to update the active tab.'),
    'state:promotePendingTab': async (event, panelId, tabId) => {
      const { layout, save } = tabLayout(event, 'No layout found.', tabId);
      const tab = findTabById(layout, panelId, tabId);
      // Saves only when something changed; a tab that is unknown or already permanent gets the
      // same reply.
      if (tab?.pending) {
        tab.pending = false;
        await save();
      }
      return { panelId, tabId };
    },
    'state:reorder-tabs': async (event, panelId, tabs) => {
      const state = getAppState(event);
      const layout = currentLayout(state);
      if (!layout) return;
      // Only the order is taken: the page may know less about the tabs than we do by now.
      const rank = new Map(tabs.map(({ id }, place) => [id, place]));
      // Tabs that the page did not list rank behind those it did, and the stable sort keeps their
      // own order. With a, b, new here and b, closed, a from the page, the ranks are b 0, a 2, new
      // 3, which gives b a new. The closed tab matches nothing and does not come back.
      const rankOf = ({ id }: PanelTab) => rank.get(id) ?? tabs.length;
      const known = findPanelTabs(layout, panelId) ?? [];
      reorderTabs(
        layout,
        panelId,
        known.toSorted((one, other) => rankOf(one) - rankOf(other)),
      );
      await windowManager.saveWindowState(state.id);
    },
    'state:reloadPanelTab': (_event, panelId, tabId) => ({ panelId, tabId }),
    'state:closePanelTab': async (event, panelId, tabId, ...unsaved) => {
      const { state, layout, save } = tabLayout(event, 'No layout found to close tab.', tabId);
      const tab = findTabById(layout, panelId, tabId);
      if (!tab) throw new Error(`Tab with id ${tabId} not found in panel ${panelId}.`);
      // Settled before the dialog can open, so that the question and the return of focus concern
      // the same window.
      const parent = parentOf(event);
      const closed = await closeTab(state, layout, panelId, tab, unsavedText(...unsaved), parent);
      if (closed) await save();
      // Runs after a cancelled close as well, since the question took the focus either way.
      refocus(parent);
      return closed ? { panelId, tabId } : { canceled: true };
    },
    'state:closePanelTabs': closeTabs,
    'state:duplicatePanelTab': async (event, panelId, tabId) => {
      const { layout, save } = tabLayout(event, 'No layout found to duplicate tab', tabId);
      const tab = findTabById(layout, panelId, tabId);
      if (!tab) throw new Error(`Tab ${tabId} not found in panel ${panelId}`);
      const { tabId: newId, copy } = await duplicateTab(layout, panelId, tab);
      await save();
      if (copy) event.page.send('file:duplicate', copy);
      return { panelId, tabId: newId };
    },
    'tab:add': async (event, panelId, { id: key, title, extensionId }) => {
      const { layout, save } = tabLayout(event, 'No layout found to add tab.');
      // The caller's `id` is no tab id but the key kept in `customTabKey`. Asking again with that
      // key shows the tab already there, with its old id and title.
      const existing = findCustomTabInPanel(layout, panelId, key);
      const tab: PanelTab = existing ?? {
        id: randomUUID(),
        type: 'custom',
        title,
        source: null,
        directory: null,
        meta: { extensionId, customTabKey: key },
      };
      if (!existing) addTo(layout, panelId, tab);
      activateTabInLayout(layout, panelId, tab.id);
      await save();
      return { panelId, tabId: tab.id, ...(existing && { alreadyExists: true }) };
    },
    'tab:getActiveTab': (event) => {
      const layout = currentLayout(getAppState(event));
      return findTabById(layout, 'main', findPanelActiveTabId(layout, 'main') ?? '');
    },
    'fileLink:open': openFileLink,
    'fileLink:exists': (_event, path) => pathExists(path),
    'fileLink:size': async (_event, path) => {
      // A path that can't be examined gives null, as a folder does; an empty file gives 0, so
      // callers must tell 0 from null.
      const found = await stat(path).catch(() => null);
      return found && !found.isDirectory() ? found.size : null;
    },
  });
}

type Layout = ReturnType<typeof tabLayout>['layout'];

/**
 * Turns the false of `addTabToPanel` into an error, which keeps callers from saving and reporting
 * a tab that was not added.
 */
function addTo(layout: Layout, panelId: string, tab: PanelTab): void {
  if (!addTabToPanel(layout, panelId, tab)) throw new Error(`Panel with id ${panelId} not found.`);
}

/** Makes room for a new preview. What has a draft is none any more, and stays. */
async function removePreviews(layout: Layout, panelId: string, staying: string | null): Promise<void> {
  // This pass has to finish before the removal below, which would otherwise take previews whose
  // drafts are still wanted.
  for (const tab of findPanelTabs(layout, panelId) ?? [])
    if (tab.pending && (await readAutosave(tab))) tab.pending = false;
  // The call does the work in the condition: it repeats until no preview other than `staying` is
  // left to remove.
  while (removePendingTab(layout, panelId, staying));
}

/**
 * Adds without activating; the page asks for that separately. The caller must go on with the
 * returned `tabId`, which differs from the one it sent when the panel already has a tab for the
 * same document.
 */
async function addPanelTab(
  event: IpcEvent,
  panelId: string,
  tab: PanelTab,
  project?: string,
): Promise<AddedTab> {
  const { state, layout: shown, save } = tabLayout(event, 'No layout found to add tab.');
  // A named project gets the tab in its own layout; if the state has none for it, the layout from
  // `tabLayout` serves.
  const layout = (project && state.directories[project]?.layout) || shown;
  // The one that shows may be typed into until the new one does.
  if (tab.pending && !findTabInPanel(layout, panelId, tab))
    await removePreviews(layout, panelId, findPanelActiveTabId(layout, panelId));
  const existing = findTabInPanel(layout, panelId, tab);
  if (existing) {
    // This goes one way only: a preview becomes permanent when asked for as such, but a permanent
    // tab asked for as a preview stays permanent.
    if (existing.pending && !tab.pending) {
      existing.pending = false;
      await save();
    }
    return { tabId: existing.id, alreadyExists: true };
  }
  addTo(layout, panelId, tab);
  await save();
  return { tabId: tab.id, alreadyExists: false, panelId };
}

async function activateTab(
  event: IpcEvent,
  panelId: string,
  tabId: string,
  missing: string,
): Promise<TabAddress> {
  const { layout, save } = tabLayout(event, missing, tabId);
  if (!activateTabInLayout(layout, panelId, tabId)) {
    throw new Error(`Panel with id ${panelId} or tab with id ${tabId} not found.`);
  }
  await save();
  return { panelId, tabId };
}

/**
 * Only undefined means that the page sent no change. An empty text is one, as when the user has
 * deleted everything.
 */
const unsavedText = (text?: string, loadedHash?: string): UnsavedText | undefined =>
  text === undefined ? undefined : { text, loadedHash };

async function closeTabs(
  event: IpcEvent,
  panelId: string,
  tabs: { tabId: string; unsavedContent?: string; loadedHash?: string }[],
) {
  // The ids go in together because a single layout serves the whole batch.
  const { state, layout, save } = tabLayout(
    event,
    'No layout found to close tabs.',
    ...tabs.map(({ tabId }) => tabId),
  );
  const parent = parentOf(event);
  const closedTabs: TabAddress[] = [];
  const canceledTabs: TabAddress[] = [];
  // One tab after the other, so that the user faces one question at a time.
  for (const { tabId, unsavedContent, loadedHash } of tabs) {
    const tab = findTabById(layout, panelId, tabId);
    if (!tab) {
      console.warn(`Tab with id ${tabId} not found in panel ${panelId}.`);
      // A tab that is not found goes into neither list and so does not make `allClosed` false.
      continue;
    }
    const unsaved = unsavedText(unsavedContent, loadedHash);
    // A failure counts as a cancelled close, so the tab is kept and the remaining ones still get
    // their turn.
    const closed = await closeTab(state, layout, panelId, tab, unsaved, parent).catch((failure) => {
      console.warn(failure.message);
      return false;
    });
    (closed ? closedTabs : canceledTabs).push({ panelId, tabId });
  }
  // One save covers the batch; if nothing was closed there is none.
  if (closedTabs.length > 0) await save();
  refocus(parent);
  return { panelId, closedTabs, canceledTabs, allClosed: canceledTabs.length === 0 };
}

async function openFileLink(event: IpcEvent, path: string, title = 'Untitled') {
  const { layout, save } = tabLayout(event, 'No layout available to open file.');
  // Matches the path exactly as given. A second request for it returns the first tab's id with
  // `opened` false.
  const existing = panelsOf(layout)
    .flatMap(({ tabs }) => tabs)
    .find(({ type, source }) => type === 'document' && source === path);
  const tab: PanelTab = existing ?? {
    id: randomUUID(),
    type: 'document',
    title,
    source: path,
    directory: null,
  };
  if (!existing && !addTabToPanel(layout, 'main', tab)) {
    throw new Error("Failed to add new tab to panel 'main'");
  }
  activateTabInLayout(layout, 'main', tab.id);
  await save();
  return { tabId: tab.id, opened: !existing };
}

/**
 * A request without a window falls back to the focused one, and null is possible when there is
 * none.
 */
const parentOf = (event: IpcEvent): ShellWindow | null => event.window ?? shell.windows.focused();

/** A dialog has taken the keyboard away from the page. */
function refocus(window: ShellWindow | null): void {
  // The window may have been closed while the dialog was open.
  if (!window || window.isDestroyed()) return;
  window.focus();
  window.page.focus();
}
