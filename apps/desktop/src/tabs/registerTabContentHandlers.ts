/*
 * Serves the text behind tabs: what a tab shows, and the autosaved copies of unsaved documents.
 * Saving and loading a copy first look the tab up in the asking window's state, so an id without a
 * tab there saves nothing and loads null. Registration also hooks into the discarding of unsaved
 * work, where copies of documents with a file are deleted.
 */
import { dirname } from 'node:path';
import { type PanelTab, tabContentChannels } from '@pelmor/contract';
import type { IpcEvent, ShellWindow } from '@pelmor/shell';
import { gatherPieces } from '../ipc/gatherPieces';
import { registerChannels } from '../ipc/registerChannels';
import { watchShownFolder } from '../watcher/fileWatchers';
import { deleteAutosave, readAutosave, writeAutosave } from '../windows/autosave';
import { onUnsavedDiscarded } from '../windows/confirmUnsaved';
import { hasSaveFailed } from '../windows/initializeState';
import { tabsWithDrafts } from '../windows/layout';
import { pageTasks } from '../windows/unsavedTabs';
import { getAppState, windowManager } from '../windows/windowManager';
import { getTabContent } from './getTabContent';

const findTab = (event: IpcEvent, tabId: string): PanelTab | undefined =>
  tabsWithDrafts(getAppState(event)).find(({ id }) => id === tabId);

/** An untitled document outlives even this: its copy is all there is of it. */
async function discardFileDrafts(windows: ShellWindow[]): Promise<void> {
  const given = windowManager.getAllWindows().filter(({ window }) => windows.includes(window));
  // A window whose state is not there yet contributes no tabs.
  const tabs = given.flatMap(({ state }) => (state ? tabsWithDrafts(state) : []));
  await Promise.all(tabs.filter(({ source }) => source).map(({ id }) => deleteAutosave(id)));
}

export function registerTabContentHandlers(): void {
  onUnsavedDiscarded(discardFileDrafts);
  registerChannels(tabContentChannels, {
    'tab:getContent': (event, tab) => {
      if (tab.source) watchShownFolder(dirname(tab.source), windowManager.idOf(event.window));
      return getTabContent(tab);
    },
    'autosave:save': async (event, tabId, content, origin, piece) => {
      const tab = findTab(event, tabId);
      // Nothing would ever remove the copy of a tab that has closed.
      if (!tab) throw new Error(`"${tabId}" is no open document.`);
      await pageTasks.during(async () => {
        // A long text may come in pieces, gathered under a key with the tab's id to keep tabs
        // apart. Null means that there is no whole text to write yet.
        const text = piece ? gatherPieces(event, `autosave:${tabId}`, content, piece) : content;
        if (text !== null) await writeAutosave(tab, { text, ...origin });
      });
      // After a crash, a copy comes back only with its tab.
      const { id } = getAppState(event);
      if (id && hasSaveFailed(id)) await windowManager.saveWindowState(id);
      return { success: true };
    },
    'autosave:load': async (event, tabId) => {
      const tab = findTab(event, tabId);
      // Without a tab or a copy this yields just `content: null`. Otherwise the fields stored
      // beside the text, such as `loadedHash`, go back with it.
      const { text = null, ...origin } = (tab && (await readAutosave(tab))) ?? {};
      return { content: text, ...origin };
    },
    'autosave:delete': async (_event, tabId) => {
      // Needs no open tab, unlike saving, so a copy can be removed after its tab has gone.
      await deleteAutosave(tabId);
      return { success: true };
    },
  });
}
