import { randomUUID } from 'node:crypto';
import { type PanelTab, tabContentChannels, terminalTabChannels } from '@pelmor/contract';
import type { IpcEvent, ShellWindow } from '@pelmor/shell';
import { gatherPieces } from '../ipc/gatherPieces';
import { registerChannels } from '../ipc/registerChannels';
import { shell } from '../shell';
import { deleteAutosave, readAutosave, writeAutosave } from '../windows/autosave';
import { onUnsavedDiscarded } from '../windows/confirmUnsaved';
import { hasSaveFailed } from '../windows/initializeState';
import { activateTabInLayout, addTabToPanel, documentTabs } from '../windows/layout';
import { pageTasks } from '../windows/unsavedTabs';
import { getAppState, windowManager } from '../windows/windowManager';
import { getTabContent } from './getTabContent';
import { tabLayout } from './tabLayout';

const findDocument = (event: IpcEvent, tabId: string): PanelTab | undefined =>
  documentTabs(getAppState(event)).find(({ id }) => id === tabId);

/** An untitled document outlives even this: its copy is all there is of it. */
async function discardFileDrafts(windows: ShellWindow[]): Promise<void> {
  const given = windowManager.getAllWindows().filter(({ window }) => windows.includes(window));
  const tabs = given.flatMap(({ state }) => (state ? documentTabs(state) : []));
  await Promise.all(tabs.filter(({ source }) => source).map(({ id }) => deleteAutosave(id)));
}

export function registerTabContentHandlers(): void {
  onUnsavedDiscarded(discardFileDrafts);
  registerChannels(tabContentChannels, {
    'tab:getContent': (event, tab) =>
      getTabContent(tab, (id) => getAppState(event).extensions.find((extension) => extension.id === id)),
    'autosave:save': async (event, tabId, content, origin, piece) => {
      const tab = findDocument(event, tabId);
      // Nothing would ever remove the copy of a tab that has closed.
      if (!tab) throw new Error(`"${tabId}" is no open document.`);
      await pageTasks.during(async () => {
        const text = piece ? gatherPieces(event, `autosave:${tabId}`, content, piece) : content;
        if (text !== null) await writeAutosave(tab, { text, ...origin });
      });
      // After a crash, a copy comes back only with its tab.
      const { id } = getAppState(event);
      if (id && hasSaveFailed(id)) await windowManager.saveWindowState(id);
      return { success: true };
    },
    'autosave:load': async (event, tabId) => {
      const tab = findDocument(event, tabId);
      const { text = null, ...origin } = (tab && (await readAutosave(tab))) ?? {};
      return { content: text, ...origin };
    },
    'autosave:delete': async (_event, tabId) => {
      await deleteAutosave(tabId);
      return { success: true };
    },
  });
}

/** `nameOfShell` knows the shells of this machine by their ids. */
export function registerTerminalTabHandlers(nameOfShell: (id: string) => Promise<string | undefined>): void {
  registerChannels(terminalTabChannels, {
    'terminal:new': async (event, panelId, shellId) => {
      const name = shellId && (await nameOfShell(shellId));
      const { state, layout, save } = tabLayout(event, 'No layout found to add terminal tab.');
      const cwd = state.activeDirectory || shell.app.paths.home;
      const tab: PanelTab = {
        id: randomUUID(),
        type: 'terminal',
        title: name || 'Terminal',
        source: null,
        directory: cwd,
        ...(shellId && { meta: { shell: shellId } }),
      };
      if (!addTabToPanel(layout, panelId, tab)) throw new Error(`Panel with id ${panelId} not found.`);
      activateTabInLayout(layout, panelId, tab.id);
      await save();
      return { panelId, tabId: tab.id, cwd };
    },
  });
}
