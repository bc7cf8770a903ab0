import type { ShellWindow } from '@pelmor/shell';
import { shell } from '../shell';
import { windowManager } from '../windows/windowManager';
import { knownPathOf } from './knownPathOf';

/** Has the user choose a folder and shows it in this window. */
export async function openFolderInWindow(window: ShellWindow): Promise<void> {
  const [chosen] = await shell.dialogs.open(window, { kind: 'folder', createFolders: true });
  if (!chosen) return;
  const path = await knownPathOf(chosen);
  await windowManager.setActiveDirectory(windowManager.idOf(window), path);
  window.page.send('folder:opened', { path });
}
