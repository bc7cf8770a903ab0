import { registerAgents } from './agents/registerAgents';
import { registerApp } from './app/registerApp';
import { registerCliHandlers } from './cli/registerCliHandlers';
import { registerEnvironmentHandlers } from './environment/registerEnvironmentHandlers';
import { registerExtensionHandlers } from './extensions/registerExtensionHandlers';
import { registerFiles } from './file-system/registerFiles';
import { registerSearchHandlers } from './find-in-files/registerSearchHandlers';
import { registerGit } from './git/registerGit';
import { registerHistory } from './history/registerHistory';
import { registerUntimed } from './ipc/ipcActivityTracker';
import { registerLog } from './log/registerLogChannels';
import { registerProjects } from './project/registerProjects';
import { registerRequestHandlers } from './request-engine/registerRequestHandlers';
import { registerNodeScriptHandler, registerPythonScriptHandler } from './scripts/registerScriptHandlers';
import { registerUserSettingsHandlers } from './settings/registerSettingsChannels';
import { registerSidebarHandlers } from './sidebar/registerSidebarHandlers';
import { registerTabs } from './tabs/registerTabs';
import { registerTerminal } from './terminal/registerTerminal';
import { registerThemeHandlers } from './theme/registerThemeChannels';
import { registerUpdaterHandlers } from './updater/registerUpdaterHandlers';
import { registerVariablesHandlers } from './variables/registerVariablesHandlers';
import { watchShownProjects } from './watcher/fileWatchers';
import { registerWindowControls } from './windows/registerWindowControls';

/** One line for each folder: its channels and listeners. The frame comes first, so its listeners run first. */
export function registerAllChannels(): void {
  registerLog();
  registerWindowControls();
  registerUserSettingsHandlers();
  registerProjects();
  registerTabs();
  registerSidebarHandlers();
  watchShownProjects();

  registerApp();
  registerFiles();
  registerSearchHandlers();
  registerTerminal();
  registerGit();
  registerUntimed(registerEnvironmentHandlers);
  registerUntimed(registerVariablesHandlers);
  registerRequestHandlers();
  registerHistory();
  registerPythonScriptHandler();
  registerNodeScriptHandler();
  registerThemeHandlers();
  registerExtensionHandlers();
  registerCliHandlers();
  registerAgents();
  registerUpdaterHandlers();
}
