import {
  cliChannels,
  coreExtensionChannels,
  fontChannels,
  mcpChannels,
  nodeScriptChannels,
  pluginSettingsChannels,
  pythonScriptChannels,
  searchChannels,
  skillChannels,
  terminalChannels,
  updaterChannels,
  windowChannels,
} from '@pelmor/contract';
import { registerAppHandlers, registerContextMenuHandlers } from './app/registerAppChannels';
import { registerEnvironmentHandlers } from './environments/registerEnvironmentHandlers';
import { registerExtensionHandlers, registerPluginsListIpc } from './extensions/registerExtensionHandlers';
import { registerDocumentTextHandlers, registerFileIpc } from './files/registerFileChannels';
import { registerFileContextMenus } from './files/registerFileMenuChannels';
import {
  registerGitBranchHandlers,
  registerGitHandlers,
  registerRepoSelectionIpc,
} from './git/registerGitChannels';
import { registerChannels, registerUnavailable } from './ipc/registerChannels';
import { registerLoggerIpc, registerProcessMonitorHandlers } from './log/registerLogChannels';
import {
  registerActiveDirectoryHandlers,
  registerActiveTabHandlers,
} from './projects/registerActiveStateHandlers';
import { registerPathHandlers } from './projects/registerPathHandlers';
import { registerProjectHandlers } from './projects/registerProjectHandlers';
import { registerProjectLockHandlers } from './projects/registerProjectLockHandlers';
import { registerRequestHandlers } from './requests/registerRequestHandlers';
import { registerUserSettingsHandlers } from './settings/registerSettingsChannels';
import { registerSidebarHandlers } from './sidebars/registerSidebarHandlers';
import { registerPanelTabHandlers } from './tabs/registerPanelTabHandlers';
import { registerTabContentHandlers, registerTerminalTabHandlers } from './tabs/registerTabContentHandlers';
import { registerThemeHandlers } from './themes/registerThemeChannels';
import { registerVariablesHandlers } from './variables/registerVariablesHandlers';
import { windowManager } from './windows/windowManager';

/** Called too often, or too early, to be timed. */
export function registerUntimedChannels(): void {
  registerGitBranchHandlers();
  registerEnvironmentHandlers();
  registerUnavailable(terminalChannels, 'The terminal');
  registerDocumentTextHandlers();
  registerVariablesHandlers();
}

/** Every group, in the order of start-up. */
export function registerAllChannels(): void {
  registerWindowControls();
  registerLoggerIpc();
  registerProcessMonitorHandlers();
  registerUserSettingsHandlers();
  registerUnavailable(fontChannels, 'The terminal font');
  registerUnavailable(updaterChannels, 'Updating');
  registerFileIpc();
  registerGitHandlers();
  registerRepoSelectionIpc();
  registerActiveDirectoryHandlers();
  registerProjectLockHandlers();
  registerActiveTabHandlers();
  registerPluginsListIpc();
  registerUnavailable(pluginSettingsChannels, 'The settings of plugins');
  registerAppHandlers();
  registerRequestHandlers();
  registerUnavailable(searchChannels, 'Searching in files');
  registerContextMenuHandlers();
  registerFileContextMenus();
  registerThemeHandlers();
  registerUnavailable(cliChannels, 'The pelmor command');
  registerUnavailable(skillChannels, 'Agent skills');
  registerUnavailable(mcpChannels, 'The MCP server');
  registerPathHandlers();
  registerUnavailable(pythonScriptChannels, 'Running Python scripts');
  registerUnavailable(nodeScriptChannels, 'Running scripts');
  registerUnavailable(coreExtensionChannels, 'Updating plugins');
  registerProjectHandlers();
  registerPanelTabHandlers();
  registerTabContentHandlers();
  registerSidebarHandlers();
  registerExtensionHandlers();
  registerTerminalTabHandlers(async () => undefined);
}

function registerWindowControls(): void {
  registerChannels(windowChannels, {
    'mainwindow:minimize': ({ window }) => window?.minimize(),
    'mainwindow:maximize': ({ window }) => (window?.isMaximized() ? window.unmaximize() : window?.maximize()),
    'mainwindow:isMaximized': ({ window }) => window?.isMaximized(),
    'mainwindow:close': ({ window }) => window?.close(),
    'mainwindow:closeAndDeleteState': ({ window }) => {
      void windowManager.closeWindowAndDeleteState(windowManager.idOf(window));
    },
  });
}
