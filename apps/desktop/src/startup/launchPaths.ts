import { randomUUID } from 'node:crypto';
import { stat } from 'node:fs/promises';
import { basename, resolve } from 'node:path';
import { enqueue, type PanelTab } from '@pelmor/contract';
import { messageOf } from '../log/appLogger';
import { knownPathOf } from '../project/knownPathOf';
import { shell } from '../shell';
import { openDocumentTab } from '../tabs/openDocumentTab';
import { reopenProject } from '../windows/restoreWindows';
import { windowManager } from '../windows/windowManager';
import { isSystemFolder } from './systemFolders';

/** What was asked to be opened: the arguments without the program's own and its options. */
export const getLaunchArgs = (): string[] =>
  shell.app.argv.slice(2).filter((argument) => !argument.startsWith('--'));

/**
 * Opens folders and documents; relative ones lie below the folder that the start was made from. One start after
 * the other: two for the same folder would both find it in no window yet.
 */
export const openLaunchPaths = (args: string[], workingFolder = process.cwd()): Promise<void> =>
  enqueue('launch paths', () => openEach(args, workingFolder));

async function openEach(args: string[], workingFolder: string): Promise<void> {
  const paths = args.filter((argument) => argument && !argument.startsWith('--'));
  if (paths.length === 0) {
    (await windowManager.createWindow()).focus();
    return;
  }
  // "." stands for the project that the user is in; what follows it would only open it again.
  for (const path of paths[0] === '.' ? ['.'] : paths) {
    await openPathFromCli(resolve(workingFolder, path));
  }
}

async function openPathFromCli(path: string): Promise<void> {
  try {
    const found = await stat(path).catch(() => null);
    if (!found) {
      console.warn('[CLI] Could not resolve path:', path);
      windowManager.lastFocused()?.focus();
    } else if (found.isDirectory()) await openFolder(path);
    else await openDocument(path);
  } catch (failure) {
    console.error('[CLI] Error opening path:', messageOf(failure));
    windowManager.lastFocused()?.focus();
  }
}

async function openFolder(folder: string): Promise<void> {
  const path = await knownPathOf(folder);
  if (windowManager.focusWindowByProject(path)) return;
  if (isSystemFolder(path)) {
    const told = shell.dialogs.message(null, {
      type: 'info',
      buttons: ['OK'],
      title: 'You’re trying to open a system folder.',
      message:
        'This folder contains internal operating-system files and is extremely large, which can cause the app to freeze or crash. Please locate your project folder and open that instead.',
    });
    // Without a window the application ends right after this.
    if (shell.windows.all().length === 0) await told;
    return;
  }
  if (!(await reopenProject(path))) await windowManager.createWindow(undefined, { project: path });
}

async function openDocument(path: string): Promise<void> {
  const window = windowManager.lastFocused() ?? (await windowManager.createWindow());
  const tab: PanelTab = {
    id: randomUUID(),
    type: 'document',
    title: basename(path),
    source: path,
    directory: null,
  };
  await openDocumentTab(window, tab);
  if (window.isMinimized()) window.restore();
  window.show();
  window.focus();
}

/** macOS hands documents over as events, not as arguments. */
export function installOpenFileHandler(): void {
  shell.app.on('openFile', (path, event) => {
    event.prevent();
    void openLaunchPaths([path]);
  });
}
