import { stat } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { readFileBytes } from '@pelmor/engine/node';

/** A `.git` file leads to the real folder of a worktree or submodule. */
export async function gitFolderOf(repository: string): Promise<string> {
  const entry = join(repository, '.git');
  if ((await stat(entry)).isDirectory()) return entry;
  const target = /^gitdir: *(.+)$/m.exec(String(await readFileBytes(entry)))?.[1]?.trim();
  if (!target) throw new Error(`${entry} names no git folder.`);
  return resolve(repository, target);
}
