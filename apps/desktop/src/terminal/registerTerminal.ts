/*
 * Connects the terminal, tab and font channels to their implementations, and ties the life of a
 * shell to its tab and to the app. A new tab is at first only an entry in the layout: its shell
 * starts when the page calls `terminal:attachOrCreate` with the id of the tab. Input, resizing and
 * drawing reports then go straight to the session with that id.
 */
import { randomUUID } from 'node:crypto';
import { fontChannels, type PanelTab, terminalChannels, terminalTabChannels } from '@pelmor/contract';
import type { IpcEvent } from '@pelmor/shell';
import { registerUntimed } from '../ipc/ipcActivityTracker';
import { registerChannels } from '../ipc/registerChannels';
import { shell } from '../shell';
import { onTabClosed } from '../tabs/closeTab';
import { tabLayout } from '../tabs/tabLayout';
import { activateTabInLayout, addTabToPanel } from '../windows/layout';
import { projectOf } from '../windows/projectOf';
import { beforeQuit } from '../windows/quitGuard';
import {
  getFontsPath,
  installNerdFont,
  NERD_FONT_ARCHIVE,
  readFontAsDataUrl,
  uninstallNerdFont,
} from './nerdFont';
import { listShellProfiles, resolveShellProfile } from './shellProfiles';
import {
  attachOrCreate,
  configuredShell,
  killTerminalSession,
  switchShell,
  terminalSessions,
} from './terminalSessions';

async function addTerminalTab(event: IpcEvent, panelId: string, shellId?: string) {
  const { layout, save } = tabLayout(event, 'No layout found to add terminal tab.');
  const cwd = projectOf(event) ?? shell.app.paths.home;
  // The wanted shell is kept in `meta`, where the start of the shell looks for it. Without one
  // `meta` is left out, and the configured shell is used. A path that is no detected id gets the
  // title 'Terminal'.
  const tab: PanelTab = {
    id: randomUUID(),
    type: 'terminal',
    title: listShellProfiles().find(({ id }) => id === shellId)?.name ?? 'Terminal',
    source: null,
    directory: cwd,
    ...(shellId && { meta: { shell: shellId } }),
  };
  // Throws before the save, so a wrong panel id stores nothing.
  if (!addTabToPanel(layout, panelId, tab)) throw new Error(`Panel with id ${panelId} not found.`);
  activateTabInLayout(layout, panelId, tab.id);
  await save();
  return { panelId, tabId: tab.id, cwd };
}

/** Untimed: the log of calls would hold every key that is typed, passwords too. */
function registerSessionHandlers(): void {
  // An ended shell has left the map, so a late key, resize or drawing report for it does nothing
  // instead of failing.
  registerChannels(terminalChannels, {
    'terminal:listShells': (_event, refresh) => {
      // The order counts: a refresh replaces the cached list that `resolveShellProfile` reads on
      // the next line.
      const [shells, configured] = [listShellProfiles(refresh), configuredShell()];
      return { shells, defaultId: resolveShellProfile(configured).profile.id, configured };
    },
    'terminal:attachOrCreate': attachOrCreate,
    'terminal:switchShell': switchShell,
    'terminal:kill': (_event, id) => {
      killTerminalSession(id);
      return true;
    },
    'terminal:sendInput': (_event, { id, data }) => terminalSessions.get(id)?.write(data),
    'terminal:resize': (_event, { id, cols, rows }) => terminalSessions.get(id)?.pty.resize(cols, rows),
    'terminal:drawn': (_event, id, length) => terminalSessions.get(id)?.drawn(length),
    'terminal:paste': ({ page }) => page.paste(),
    // The shell goes on, and nobody waits for a view that is gone.
    'terminal:detach': (_event, id) => terminalSessions.get(id)?.drawn(Number.POSITIVE_INFINITY),
  });
}

export function registerTerminal(): void {
  registerUntimed(registerSessionHandlers);
  registerChannels(terminalTabChannels, { 'terminal:new': addTerminalTab });
  registerChannels(fontChannels, {
    'fonts:install': () => installNerdFont(NERD_FONT_ARCHIVE),
    'fonts:uninstall': uninstallNerdFont,
    'fonts:getPath': getFontsPath,
    'fonts:getAsBase64': (_event, fileName) => readFontAsDataUrl(fileName),
  });
  // For a tab without a session, the kill finds nothing and does nothing.
  onTabClosed(({ id }) => killTerminalSession(id));
  // The keys are copied first, because each kill deletes its own entry from the map.
  beforeQuit(() => [...terminalSessions.keys()].forEach(killTerminalSession));
}
