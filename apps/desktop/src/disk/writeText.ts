import { mkdir, stat } from 'node:fs/promises';
import { basename, dirname } from 'node:path';
import { leadsOutOf, queueForFile, rethrowForWriter, writeFileAtomic } from '@pelmor/engine/node';
import { moving, placeAfterMoves } from './moveBetweenWrites';
import { writeSilently } from './ownWrites';
import { pathExists } from './pathExists';
import { hashFile } from './readFiles';

const listeners: ((path: string) => void)[] = [];

export const onTextWritten = (listener: (path: string) => void): void => {
  listeners.push(listener);
};

/**
 * With the hash of the text that was loaded, a file that another program has changed since is left alone, and one that
 * was moved meanwhile is written at its new place. Gives back where that is. Missing folders are created inside `projects`.
 */
export async function writeText(
  path: string,
  text: string,
  loadedHash?: string,
  projects: string[] = [],
): Promise<string> {
  while (moving) await moving;
  const place = await queueForFile(path, async () => {
    const before = await fingerprintOf(path);
    if (loadedHash !== undefined) {
      const isThere = await refuseChanged(path, loadedHash);
      if (!isThere && placeAfterMoves(path) !== path) return placeAfterMoves(path);
    }
    if (!before)
      await restoreFolder(dirname(path), projects).catch((failure) => rethrowForWriter(path, failure));
    // A long text takes its time, and other programs may write meanwhile.
    const beforeReplace = async () => {
      if (loadedHash !== undefined && (await fingerprintOf(path)) !== before)
        await refuseChanged(path, loadedHash);
    };
    const write = () => writeFileAtomic(path, text, { beforeReplace });
    await (path.endsWith('.pelm') ? writeSilently(path, text, write) : write());
    return path;
  });
  if (place !== path) return writeText(place, text, loadedHash, projects);
  for (const listener of listeners) listener(path);
  return path;
}

/** A change of branch may remove a draft's folder. A project that is gone itself may lie on a disk that comes back. */
async function restoreFolder(folder: string, projects: string[]): Promise<void> {
  for (const project of projects) {
    if (!leadsOutOf(project, folder) && (await pathExists(project))) await mkdir(folder, { recursive: true });
  }
}

const fingerprintOf = (path: string): Promise<string> =>
  stat(path).then(
    ({ ino, size, mtimeMs }) => [ino, size, mtimeMs].join(),
    () => '',
  );

async function refuseChanged(path: string, loadedHash: string): Promise<boolean> {
  const { exists, hash } = await hashFile(path);
  if (exists && hash !== loadedHash) throw new FileChangedError(path);
  return exists;
}

class FileChangedError extends Error {
  readonly code = 'FILE_CHANGED';
  constructor(path: string) {
    super(`${basename(path)} has changed on disk since it was opened, so it was not written over.`);
  }
}
