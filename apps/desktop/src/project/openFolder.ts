import type { ShellWindow } from '@pelmor/shell';
import { shell } from '../shell';
import { windowManager } from '../windows/windowManager';
import { knownPathOf } from './knownPathOf';

/**
 * Shows a project in this window and gives its path, unless another shows it: then that one comes forward. Nothing when
 * the user has chosen another project meanwhile, either.
 */
export async function showProject(window: ShellWindow | null, folder: string): Promise<string | undefined> {
  const id = windowManager.idOf(window);
  const isLastChoice = windowManager.beginChoice(id);
  const path = await knownPathOf(folder);
  if (!isLastChoice() || windowManager.focusWindowByProject(path)) return undefined;
  if (!(await windowManager.setActiveDirectory(id, path, isLastChoice))) return undefined;
  window?.page.send('folder:opened', { path });
  return path;
}

/** Has the user choose a folder and shows it in this window. */
export async function openFolderInWindow(window: ShellWindow): Promise<void> {
  const [chosen] = await shell.dialogs.open(window, { kind: 'folder', createFolders: true });
  if (chosen) await showProject(window, chosen);
}
