import { rmSync } from 'node:fs';
import { mkdir, mkdtemp, readdir, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { shell } from '../shell';

const A_DAY = 24 * 60 * 60_000;
const SECRET = 'secret-';

/** As a word of a shell's line. */
export const quoted = (word: string): string => `'${word.replaceAll("'", `'\\''`)}'`;

const helpersFolder = (): string => join(shell.app.paths.userData, 'git-helpers');

/**
 * For what a run of git starts or reads: a new folder that only the user can enter, and that ends with the run. Git may
 * outlive the core and still need it; only a secret never stays behind.
 */
export async function withHelperFolder<Result>(
  use: (folder: string) => Promise<Result>,
  { hasSecret = false } = {},
): Promise<Result> {
  await mkdir(helpersFolder(), { recursive: true, mode: 0o700 });
  const folder = await mkdtemp(join(helpersFolder(), hasSecret ? SECRET : 'run-'));
  const remove = () => rmSync(folder, { recursive: true, force: true });
  if (hasSecret) process.on('exit', remove);
  try {
    return await use(folder);
  } finally {
    process.off('exit', remove);
    remove();
  }
}

/** Removes what a core left that was killed. */
export async function removeLeftHelpers(): Promise<void> {
  for (const name of await readdir(helpersFolder()).catch(() => [])) {
    const folder = join(helpersFolder(), name);
    const isOld = async () => Date.now() - (await stat(folder)).mtimeMs > A_DAY;
    if (name.startsWith(SECRET) || (await isOld())) await rm(folder, { recursive: true, force: true });
  }
}
