import type { ShellWindow } from '@pelmor/shell';
import { refreshApplicationMenu } from '../app/applicationMenu';
import { setActiveFolder } from './activeState';
import { addRecentPath } from './recentPaths';

/** Tells everybody who keeps track of projects that a window now shows this one. */
export async function applyActiveDirectory(
  folder: string,
  window: ShellWindow,
  windowId: string,
): Promise<void> {
  await setActiveFolder(windowId, folder);
  window.page.send('directory:changed', folder);
  await addRecentPath(folder);
  await refreshApplicationMenu();
}
