import { projectLockChannels } from '@pelmor/contract';
import { registerChannels } from '../ipc/registerChannels';
import { windowEventBroadcaster } from '../log/windowEventBroadcaster';
import { getAppState } from '../windows/windowManager';
import { isLockedInWindow } from './isLockedInWindow';
import { isProjectLocked, setProjectLocked } from './projectMarker';

export function registerProjectLockHandlers(): void {
  registerChannels(projectLockChannels, {
    'project:getLocked': (_event, projectRoot) => Boolean(projectRoot) && isProjectLocked(projectRoot),
    'project:setLocked': async (_event, projectRoot, flag) => {
      if (!projectRoot) return false;
      const locked = await setProjectLocked(projectRoot, Boolean(flag));
      windowEventBroadcaster.emitEvent('project:locked-changed', { projectRoot, locked });
      return locked;
    },
    'project:isPathInsideLocked': (event, path) => isLockedInWindow(getAppState(event), path),
  });
}
