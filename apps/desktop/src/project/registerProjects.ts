import { windowManager } from '../windows/windowManager';
import { applyActiveDirectory } from './activeDirectory';
import { registerActiveDirectoryHandlers, registerActiveTabHandlers } from './registerActiveStateHandlers';
import { registerPathHandlers } from './registerPathHandlers';
import { registerProjectHandlers } from './registerProjectHandlers';
import { registerProjectLockHandlers } from './registerProjectLockHandlers';

export function registerProjects(): void {
  registerProjectHandlers();
  registerProjectLockHandlers();
  registerActiveDirectoryHandlers();
  registerActiveTabHandlers();
  registerPathHandlers();
  windowManager.onProjectChosen(applyActiveDirectory);
}
