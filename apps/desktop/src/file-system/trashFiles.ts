/*
 * Asks the user before files or folders go to the system's trash, then moves them there while the
 * watcher's delete reports are suppressed. A single target passes from confirmDeleteOne to
 * trashPath; a selection is confirmed with a list of names and then worked through by trashEach,
 * which gathers failures instead of stopping. Asking and moving are separate steps: trashEach
 * itself asks nothing, so its callers must have the user's consent.
 */
import { basename } from 'node:path';
import type { FileContextTarget } from '@pelmor/contract';
import { pathInside } from '@pelmor/engine/node';
import { appLogger } from '../log/appLogger';
import { reasonOf } from '../log/reasonOf';
import { shell } from '../shell';
import { suppressWatcherDeletes } from '../watcher/suppressions';
import { type Asker, askAbout } from '../windows/askAbout';

type Trashed = Pick<FileContextTarget, 'path' | 'type'>;

export const logDelete = ({ path, type }: Trashed): unknown =>
  appLogger.info('filesystem', `Delete ${type}: ${basename(path)}`, { path });

/**
 * Resolves to true only for the Delete button. With isSafeDefault the default is Cancel, so that
 * Enter alone deletes nothing.
 */
export async function confirmDelete(
  asker: Asker,
  message: string,
  detail: string,
  isSafeDefault: boolean,
): Promise<boolean> {
  const choice = await askAbout(asker, {
    type: 'none',
    buttons: ['Cancel', 'Delete'],
    defaultId: isSafeDefault ? 0 : 1,
    cancelId: 0,
    title: 'Confirm Delete',
    message,
    detail,
  });
  return choice === 1;
}

/** By then the watcher has seen what is gone. */
const SEEN_WITHIN = 500;

/** The watcher stays silent meanwhile, and altogether where the caller notifies the pages. */
async function trashPath({ path, type }: Trashed, isReported = false): Promise<void> {
  // Has to come before the move, or the watcher could report the loss before it is told to be
  // silent. The finally below lifts it after a failure, too.
  suppressWatcherDeletes(path, true);
  try {
    await shell.system.trashItem(path);
  } finally {
    // Lifted 500 ms late, since the watcher may notice the loss only after trashItem has resolved.
    // unref keeps the timer from holding the process open.
    if (isReported) setTimeout(suppressWatcherDeletes, SEEN_WITHIN, path, false).unref();
    else suppressWatcherDeletes(path, false);
  }
  const what = type === 'folder' ? 'Folder' : 'File';
  appLogger.info('filesystem', `${what} trashed: ${basename(path)}`, { path });
}

export function confirmDeleteOne(asker: Asker, { path, type }: Trashed): Promise<boolean> {
  const isFolder = type === 'folder';
  const what = isFolder ? `The folder "${basename(path)}" and its contents` : `The file "${basename(path)}"`;
  const message = `Are you sure you want to delete this ${type}?`;
  return confirmDelete(asker, message, `${what} will be moved to trash.`, isFolder);
}

export async function confirmAndTrash(asker: Asker, target: Trashed): Promise<boolean> {
  if (!(await confirmDeleteOne(asker, target))) return false;
  // Logged before the move, so that a failed attempt leaves a trace as well.
  logDelete(target);
  await trashPath(target);
  return true;
}

/** What lies inside another chosen folder goes with it. */
export const outermost = (targets: FileContextTarget[]): FileContextTarget[] =>
  targets.filter(({ path }) => !targets.some((other) => Boolean(pathInside(other.path, path))));

const MOST_NAMES = 5;

/** Names what is about to go, so that a wrong selection is seen. */
export function describeTrashed(targets: FileContextTarget[]): string {
  const names = targets.slice(0, MOST_NAMES).map(({ name }) => `• ${name}`);
  // With 7 targets, 5 names are followed by "and 2 more".
  if (targets.length > MOST_NAMES) names.push(`and ${targets.length - MOST_NAMES} more`);
  return `${names.join('\n')}\n\n${targets.length} items will be moved to trash.`;
}

export async function trashItems(asker: Asker, targets: FileContextTarget[]): Promise<boolean> {
  const message = 'Are you sure you want to delete these items?';
  if (!(await confirmDelete(asker, message, describeTrashed(targets), false))) return false;
  const { failures } = await trashEach(targets);
  // By now the other targets are in the trash: the error tells what stayed and undoes nothing.
  if (failures.length > 0) throw new Error(failures.join('\n'));
  return true;
}

/** Goes on after a failure, and says what stayed. */
export async function trashEach(
  targets: FileContextTarget[],
  isReported = false,
): Promise<{ deleted: FileContextTarget[]; failures: string[] }> {
  const deleted: FileContextTarget[] = [];
  const failures: string[] = [];
  // With /a and /a/b chosen, only /a is trashed; a second try for /a/b would fail, as it is gone
  // already.
  for (const target of outermost(targets)) {
    try {
      await trashPath(target, isReported);
      deleted.push(target);
    } catch (failure) {
      failures.push(`"${target.name}" could not be deleted: ${reasonOf(failure)}`);
    }
  }
  return { deleted, failures };
}
