import { windowManager } from '../windows/windowManager';
import { setActiveFolder } from './activeState';
import { addRecentPath } from './recentPaths';

/** Records which project a window now shows, and notifies its page. */
export async function applyActiveDirectory(windowId: string, folder: string | null): Promise<void> {
  await setActiveFolder(windowId, folder);
  if (!folder) return;
  windowManager.getWindow(windowId)?.page.send('directory:changed', folder);
  await addRecentPath(folder);
}
