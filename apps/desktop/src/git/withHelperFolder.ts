import { rmSync } from 'node:fs';
import { mkdtemp } from 'node:fs/promises';
import { join } from 'node:path';
import { shell } from '../shell';

/** As a word of a shell's line. */
export const quoted = (word: string): string => `'${word.replaceAll("'", `'\\''`)}'`;

/** For what a run of git starts or reads: a new folder that only the user can enter, and that ends with the run. */
export async function withHelperFolder<Result>(use: (folder: string) => Promise<Result>): Promise<Result> {
  const folder = await mkdtemp(join(shell.app.paths.temp, 'pelmor-git-helper-'));
  const remove = () => rmSync(folder, { recursive: true, force: true });
  process.on('exit', remove);
  try {
    return await use(folder);
  } finally {
    process.off('exit', remove);
    remove();
  }
}
