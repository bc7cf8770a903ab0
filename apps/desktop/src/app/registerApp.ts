import { windowManager } from '../windows/windowManager';
import { refreshApplicationMenu } from './applicationMenu';
import { registerAppHandlers, registerContextMenuHandlers } from './registerAppChannels';
import { handleWindowKeys } from './windowKeys';

export function registerApp(): void {
  registerAppHandlers();
  registerContextMenuHandlers();
  windowManager.onWindowOpened(handleWindowKeys);
  // Runs after the projects' own listener, which updates the recent paths.
  windowManager.onProjectChosen(refreshApplicationMenu);
}
