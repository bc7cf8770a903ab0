import { constants } from 'node:fs';
import { access, type FileHandle, open, readdir, rename, rm, stat } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { isMissing, realTarget, runQueued } from './fileQueue';
import { rethrowForWriter } from './reasonOf';

export interface FileToWrite {
  path: string;
  data: string | Uint8Array;
  /** Permissions of a file that doesn't exist yet; an existing file keeps its own. */
  mode?: number;
  /** A last look at what is about to be replaced, when the new content is on disk already; its failure keeps the file. */
  beforeReplace?: () => Promise<void>;
}

/**
 * Replaces a whole file, so that a reader, a crash or a kill at any moment finds either the old content or the
 * new one. Links are written through, and writes to one file land in the order of the calls.
 */
export function writeFileAtomic(
  path: string,
  data: string | Uint8Array,
  options: Pick<FileToWrite, 'mode' | 'beforeReplace'> = {},
): Promise<void> {
  return writeFilesAtomic([{ path, data, ...options }]);
}

/** Writes files that belong together: none of them is replaced before all of them are safely on disk. */
export function writeFilesAtomic(files: readonly FileToWrite[]): Promise<void> {
  const targets = files.map((file) => ({ ...file, path: realTarget(file.path) }));
  const paths = targets.map((file) => file.path);
  return runQueued('write', paths, async () => {
    const staged = await Promise.allSettled(
      targets.map((file) => stage(file).catch((failure) => rethrowForWriter(file.path, failure))),
    );
    try {
      for (const file of staged) if (file.status === 'rejected') throw file.reason;
      for (const file of targets) await file.beforeReplace?.();
      for (const file of staged) if (file.status === 'fulfilled') await file.value.commit();
    } finally {
      for (const file of staged) if (file.status === 'fulfilled') await file.value.discard();
    }
  });
}

/** True for the names of files that are being written; file trees and watchers leave them out. */
export function isTemporaryFileName(name: string): boolean {
  return /^\.pelmor-[0-9a-f-]{36}\.tmp$/.test(name);
}

/** No write takes longer: whoever made a temporary file of this age was killed before it could remove it. */
const ABANDONED_AFTER = 10 * 60_000;

/** Removes what killed processes left in a folder beside the files that they were writing. */
export async function removeAbandoned(folder: string): Promise<void> {
  const names = await readdir(folder).catch(() => []);
  for (const path of names.filter(isTemporaryFileName).map((name) => join(folder, name))) {
    const found = await stat(path).catch(() => null);
    if (found && Date.now() - found.mtimeMs > ABANDONED_AFTER)
      await rm(path, { force: true }).catch(() => {});
  }
}

interface StagedFile {
  commit(): Promise<void>;
  discard(): Promise<void>;
}

async function stage({ path, data, mode: modeOfNew = 0o666 }: FileToWrite): Promise<StagedFile> {
  const existing = await stat(path).catch((error) => {
    if (isMissing(error)) return undefined;
    throw error;
  });
  // A pipe would hold up the write until somebody reads it, and a device would swallow the text.
  if (existing && !existing.isFile()) throw new Error(`${path} is no file that can be written.`);
  // Renaming would silently replace a file that its owner has made read-only.
  if (existing) await access(path, constants.W_OK);

  const temporary = join(dirname(path), `.pelmor-${crypto.randomUUID()}.tmp`);
  const mode = existing ? existing.mode & 0o777 : modeOfNew;
  const handle = await open(temporary, 'wx', mode);
  try {
    await handle.writeFile(data);
    if (existing) await keepOwnerAndMode(handle, existing);
    await handle.sync();
  } catch (error) {
    await handle.close().catch(() => {});
    await rm(temporary, { force: true });
    throw error;
  }
  await handle.close();
  let renamed = false;
  return {
    async commit() {
      await rename(temporary, path);
      renamed = true;
    },
    async discard() {
      if (!renamed) await rm(temporary, { force: true });
    },
  };
}

async function keepOwnerAndMode(
  handle: FileHandle,
  existing: { uid: number; gid: number; mode: number },
): Promise<void> {
  const created = await handle.stat();
  if (created.uid !== existing.uid || created.gid !== existing.gid) {
    // Only an administrator may give files away; for others the new file stays their own.
    await handle.chown(existing.uid, existing.gid).catch(() => {});
  }
  await handle.chmod(existing.mode & 0o7777);
}
