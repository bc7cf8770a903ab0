import type { ShellWindow } from '@pelmor/shell';
import { shell } from '../shell';
import { windowManager } from '../windows/windowManager';
import { knownPathOf } from './knownPathOf';

/** Shows a project in this window, unless another shows it: then that one comes forward. */
export async function showProject(window: ShellWindow | null, path: string): Promise<boolean> {
  if (windowManager.focusWindowByProject(path)) return false;
  await windowManager.setActiveDirectory(windowManager.idOf(window), path);
  window?.page.send('folder:opened', { path });
  return true;
}

/** Has the user choose a folder and shows it in this window. */
export async function openFolderInWindow(window: ShellWindow): Promise<void> {
  const [chosen] = await shell.dialogs.open(window, { kind: 'folder', createFolders: true });
  if (!chosen) return;
  await showProject(window, await knownPathOf(chosen));
}
