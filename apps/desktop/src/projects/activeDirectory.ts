import type { ShellWindow } from '@pelmor/shell';
import { refreshApplicationMenu } from '../app/applicationMenu';
import { addRecentPath } from './recentPaths';

/** Tells everybody who keeps track of projects that a window now shows this one. */
export async function applyActiveDirectory(folder: string, window: ShellWindow): Promise<void> {
  window.page.send('directory:changed', folder);
  await addRecentPath(folder);
  await refreshApplicationMenu();
}
