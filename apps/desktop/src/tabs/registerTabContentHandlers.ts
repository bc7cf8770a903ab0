import { randomUUID } from 'node:crypto';
import { type PanelTab, tabContentChannels, terminalTabChannels } from '@pelmor/contract';
import { registerChannels } from '../ipc/registerChannels';
import { shell } from '../shell';
import { deleteAutosave, readAutosave, writeAutosave } from '../windows/autosave';
import { activateTabInLayout, addTabToPanel } from '../windows/layout';
import { getAppState } from '../windows/windowManager';
import { getTabContent } from './getTabContent';
import { tabLayout } from './tabLayout';

export function registerTabContentHandlers(): void {
  registerChannels(tabContentChannels, {
    'tab:getContent': (event, tab) =>
      getTabContent(tab, (id) => getAppState(event).extensions.find((extension) => extension.id === id)),
    'autosave:save': async (_event, tabId, content) => {
      await writeAutosave(tabId, content);
      return { success: true };
    },
    'autosave:load': async (_event, tabId) => ({ content: await readAutosave(tabId) }),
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
