import { projectChannels } from '@pelmor/contract';
import { registerChannels } from '../ipc/registerChannels';
import { loadAppThemeSettings } from '../settings/appThemeSettings';
import { shell } from '../shell';
import { getOnboardingFlag, setOnboardingFlag } from '../windows/initializeState';
import { createDefaultLayout } from '../windows/layout';
import { getAppState, windowManager } from '../windows/windowManager';
import { listProjects } from './listProjects';
import { showProject } from './openFolder';

export function registerProjectHandlers(): void {
  registerChannels(projectChannels, {
    'state:get': (event) => getAppState(event),
    'state:openProject': async (event, defaultPath) => {
      const [chosen] = await shell.dialogs.open(event.window, {
        kind: 'folder',
        createFolders: true,
        defaultPath,
      });
      if (!chosen) throw new Error('Project selection was canceled');
      return showProject(event.window, chosen);
    },
    'state:setActiveProject': async (event, path) => {
      if (!path) throw new Error('Project path is required');
      return Boolean(await showProject(event.window, path));
    },
    'state:emptyActiveProject': (event) => windowManager.leaveProject(windowManager.idOfSender(event)),
    'state:removeProjectFromList': async (event, path) => {
      const { id, directories } = getAppState(event);
      directories[path] = { layout: createDefaultLayout(), ...directories[path], hidden: true };
      await windowManager.saveWindowState(id);
    },
    'state:getProjects': (event) => listProjects(getAppState(event)),
    'state:getOnboarding': () => getOnboardingFlag(),
    'state:updateOnboarding': async (event, started) => {
      await setOnboardingFlag(Boolean(started));
      return Object.assign(getAppState(event), { onboarding: Boolean(started) });
    },
    'settings:get': () => loadAppThemeSettings(),
  });
}
