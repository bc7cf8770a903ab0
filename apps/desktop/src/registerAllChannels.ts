import {
  activeDirectoryChannels,
  activeTabChannels,
  cliChannels,
  coreExtensionChannels,
  duplicateFileChannels,
  extensionChannels,
  fileMenuChannels,
  fontChannels,
  mcpChannels,
  nodeScriptChannels,
  panelTabChannels,
  pathChannels,
  pluginListChannels,
  pluginSettingsChannels,
  projectChannels,
  projectLockChannels,
  pythonScriptChannels,
  requestChannels,
  searchChannels,
  sidebarChannels,
  skillChannels,
  tabContentChannels,
  terminalChannels,
  terminalTabChannels,
  updaterChannels,
  windowChannels,
} from '@pelmor/contract';
import { registerAppHandlers, registerContextMenuHandlers } from './app/registerAppChannels';
import { registerEnvironmentHandlers } from './environments/registerEnvironmentHandlers';
import { registerDocumentTextHandlers, registerFileIpc } from './files/registerFileChannels';
import {
  registerGitBranchHandlers,
  registerGitHandlers,
  registerRepoSelectionIpc,
} from './git/registerGitChannels';
import { registerChannels, registerUnavailable } from './ipc/registerChannels';
import { registerLoggerIpc, registerProcessMonitorHandlers } from './log/registerLogChannels';
import { registerUserSettingsHandlers } from './settings/registerSettingsChannels';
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
  registerUnavailable(activeDirectoryChannels, 'The active folder');
  registerUnavailable(projectLockChannels, 'The project lock');
  registerUnavailable(activeTabChannels, 'The list of open documents');
  registerUnavailable(pluginListChannels, 'The plugin list');
  registerUnavailable(pluginSettingsChannels, 'The settings of plugins');
  registerAppHandlers();
  registerUnavailable(requestChannels, 'Sending requests');
  registerUnavailable(searchChannels, 'Searching in files');
  registerContextMenuHandlers();
  registerUnavailable(fileMenuChannels, 'The menu of files');
  registerThemeHandlers();
  registerUnavailable(cliChannels, 'The pelmor command');
  registerUnavailable(skillChannels, 'Agent skills');
  registerUnavailable(mcpChannels, 'The MCP server');
  registerUnavailable(pathChannels, 'Project paths');
  registerUnavailable(pythonScriptChannels, 'Running Python scripts');
  registerUnavailable(nodeScriptChannels, 'Running scripts');
  registerUnavailable(coreExtensionChannels, 'Updating plugins');
  registerUnavailable(projectChannels, 'Projects');
  registerUnavailable(panelTabChannels, 'Tabs');
  registerUnavailable(duplicateFileChannels, 'Duplicating files');
  registerUnavailable(tabContentChannels, 'The content of tabs');
  registerUnavailable(sidebarChannels, 'Sidebars');
  registerUnavailable(extensionChannels, 'Plugins');
  registerUnavailable(terminalTabChannels, 'The terminal');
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
