/*
 * Saves text without trampling on another program's change or on a move under way. writeText waits
 * for moves, queues the work per file, compares the file with the hash of the loaded text, and
 * does so again just before the replacement if the file looks different by then. writeDocument,
 * for a whole text, and appendChunk, for one in pieces, build on it, go on with the path it
 * returns and tell other windows. writeDocument also brings the tab up to date.
 */
import { stat } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { queueForFile, writeFileAtomic } from '@pelmor/engine/node';
import type { IpcEvent } from '@pelmor/shell';
import { windowEventBroadcaster } from '../log/windowEventBroadcaster';
import { shell } from '../shell';
import { deleteAutosave } from '../windows/autosave';
import { currentLayout, findTabById } from '../windows/layout';
import { pageTasks } from '../windows/unsavedTabs';
import { getAppState, windowManager } from '../windows/windowManager';
import { clearFileTreeCache } from './fileTree';
import { gatherPieces } from './gatherPieces';
import { moving, placeAfterMoves } from './moveBetweenWrites';
import { writeSilently } from './ownWrites';
import { hashFile } from './readFiles';
import { reasonOf } from './reasonOf';

/**
 * With the hash of the text that was loaded, a file that another program has changed since is left alone, and one that
 * was moved meanwhile is written at its new place. Gives back where that is.
 */
export async function writeText(path: string, text: string, loadedHash?: string): Promise<string> {
  // A loop, since another move may have begun by the time this one has ended.
  while (moving) await moving;
  const place = await queueForFile(path, async () => {
    // Taken before the hash is checked: a change between the two then shows as a difference in
    // beforeReplace, and the hash is compared once more.
    const before = await looksOf(path);
    if (loadedHash !== undefined) {
      const isThere = await refuseChanged(path, loadedHash);
      // Only a missing file is followed to its new place. Nothing is written in this turn of the
      // queue, which belongs to the old path.
      if (!isThere && placeAfterMoves(path) !== path) return placeAfterMoves(path);
    }
    // A long text takes its time, and other programs may write meanwhile.
    const beforeReplace = async () => {
      // The cheap look comes first, and the file is hashed only if inode, size or time differ. A
      // mere touch changes the time but not the hash, so the save goes on.
      if (loadedHash !== undefined && (await looksOf(path)) !== before) await refuseChanged(path, loadedHash);
    };
    const write = () =>
      writeFileAtomic(path, text, { beforeReplace }).catch((failure) => sayWhy(path, failure));
    await (path.endsWith('.pelm') ? writeSilently(path, text, write) : write());
    return path;
  });
  // Starts over at the new place, in that file's queue and with the same hash to check.
  if (place !== path) return writeText(place, text, loadedHash);
  clearFileTreeCache();
  return path;
}

/**
 * A failed stat gives a fixed value instead of rejecting, so a file that appears or vanishes
 * meanwhile counts as a difference, too.
 */
const looksOf = (path: string): Promise<string> =>
  stat(path).then(
    ({ ino, size, mtimeMs }) => [ino, size, mtimeMs].join(),
    () => '',
  );

/**
 * A missing file is no conflict: the result is false, and the caller chooses between following a
 * move and writing the file afresh.
 */
async function refuseChanged(path: string, loadedHash: string): Promise<boolean> {
  const { exists, hash } = await hashFile(path);
  if (exists && hash !== loadedHash) throw new FileChangedError(path);
  return exists;
}

function sayWhy(path: string, failure: NodeJS.ErrnoException): never {
  const reason = failure.code === 'ENOENT' ? 'Its folder does not exist any more.' : reasonOf(failure);
  // Changes the message on the same error object, so that its code still reaches the caller.
  if (reason !== failure.message) failure.message = `${path} could not be written. ${reason}`;
  throw failure;
}

class FileChangedError extends Error {
  readonly code = 'FILE_CHANGED';
  constructor(path: string) {
    super(`${basename(path)} has changed on disk since it was opened, so it was not written over.`);
  }
}

/** The watcher is silent about documents that the core writes, but other windows may show them, too. */
function tellOtherWindows(event: IpcEvent, path: string): void {
  if (!path.endsWith('.pelm')) return;
  const { id, activeDirectory } = getAppState(event);
  const changed = { path, project: activeDirectory ?? '', watcherId: id ?? '' };
  windowEventBroadcaster.tellOthers(event.window, 'document:changed', changed);
}

const tabOf = (event: IpcEvent, tabId?: string) =>
  tabId ? findTabById(currentLayout(getAppState(event)), 'main', tabId) : null;

const asDocument = (title: string) => (title.endsWith('.pelm') ? title : `${title}.pelm`);

/** Writes a tab's text. An untitled one gets its file from the user; null when they decline. */
export async function writeDocument(
  event: IpcEvent,
  path: string | null,
  text: string,
  tabId?: string,
  loadedHash?: string,
): Promise<string | null> {
  const chosen = path || (await askForPath(event, tabId));
  if (!chosen) return null;
  const target = await writeText(chosen, text, loadedHash);
  tellOtherWindows(event, target);

  const tab = tabOf(event, tabId);
  if (!tab) return target;
  // The returned path and not the chosen one, as the file may have been moved while the save
  // waited.
  tab.source = target;
  tab.title = basename(target);
  await windowManager.saveWindowState(getAppState(event).id);
  if (!path) await deleteAutosave(tab.id);
  return target;
}

const askForPath = (event: IpcEvent, tabId?: string): Promise<string | null> => {
  const folder = getAppState(event).activeDirectory || shell.app.paths.home;
  const title = tabOf(event, tabId)?.title;
  return pageTasks.during(() =>
    shell.dialogs.save(event.window, {
      title: 'Save File',
      defaultPath: join(folder, title ? asDocument(title) : 'untitled.pelm'),
      filters: [{ name: 'Pelmor Files', extensions: ['pelm'] }],
    }),
  );
};

/** The file is replaced when the last piece is here. */
export const appendChunk = (
  event: IpcEvent,
  path: string,
  chunk: string,
  isFirst: boolean,
  isLast: boolean,
  loadedHash?: string,
): Promise<string> =>
  pageTasks.during(async () => {
    const text = gatherPieces(event, path, chunk, { isFirst, isLast });
    // Until the last piece is here the page gets its own path back, and the disk isn't touched.
    if (text === null) return path;
    const target = await writeText(path, text, loadedHash);
    tellOtherWindows(event, target);
    return target;
  });
