/*
 * Puts dropped files and folders into a given folder. Both kinds run through drop, which checks
 * the name, asks before an existing entry is touched and turns failures into a DropResult, so that
 * callers needn't catch them; only the writing step differs.
 */
import { cp } from 'node:fs/promises';
import { basename, join, resolve, sep } from 'node:path';
import type { DropResult } from '@pelmor/contract';
import { writeFileAtomic } from '@pelmor/engine/node';
import type { ShellWindow } from '@pelmor/shell';
import { shell } from '../shell';
import { isNameTaken } from './pathExists';
import { reasonOf } from './reasonOf';
import { checkedName } from './uniqueNames';

async function mayReplace(window: ShellWindow | null, path: string, detail: string): Promise<boolean> {
  // A link that leads nowhere takes the name as well, so it is asked about, too.
  if (!(await isNameTaken(path))) return true;
  const choice = await shell.dialogs.message(window, {
    type: 'warning',
    buttons: ['Replace', 'Cancel'],
    defaultId: 1,
    cancelId: 1,
    title: 'Replace?',
    message: `"${basename(path)}" already exists in this folder.`,
    detail,
  });
  return choice === 0;
}

async function drop(
  window: ShellWindow | null,
  folder: string,
  name: string,
  detail: string,
  write: (path: string) => Promise<void>,
): Promise<DropResult> {
  try {
    const path = join(folder, checkedName(name));
    if (!(await mayReplace(window, path, detail))) {
      return { success: false, error: `"${name}" was left as it is.`, isKept: true };
    }
    await write(path);
    return { success: true, name, path };
  } catch (failure) {
    return { success: false, error: reasonOf(failure) };
  }
}

export const dropFile = (
  window: ShellWindow | null,
  folder: string,
  name: string,
  bytes: Uint8Array,
): Promise<DropResult> =>
  drop(window, folder, name, 'The dropped file takes its place.', (path) => writeFileAtomic(path, bytes));

export const dropFolder = (window: ShellWindow | null, folder: string, source: string): Promise<DropResult> =>
  drop(window, folder, basename(source), 'Its files of the same names are replaced.', async (path) => {
    const from = resolve(source);
    // The separator keeps siblings apart: /a/docs-old doesn't lie in /a/docs, though its path
    // starts the same.
    if (resolve(path) === from || resolve(path).startsWith(from + sep)) {
      throw new Error(`"${basename(source)}" can't be copied into itself.`);
    }
    // Merges into a folder that is there already, where files of other names stay. Links are
    // copied as what they lead to.
    await cp(source, path, { recursive: true, dereference: true });
  });
