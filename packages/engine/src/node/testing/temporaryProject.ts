import { mkdir, mkdtemp, readdir, readFile, realpath, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join, relative } from 'node:path';
import { onTestFinished } from 'vitest';

/** A real folder with the given files, removed when the test ends. A name that ends in "/" is a folder. */
export async function temporaryProject(files: Record<string, string | Uint8Array> = {}) {
  const root = await realpath(await mkdtemp(join(tmpdir(), 'pelmor-project-')));
  onTestFinished(() => rm(root, { recursive: true, force: true }));
  const write = async (name: string, text: string | Uint8Array) => {
    await mkdir(name.endsWith('/') ? join(root, name) : dirname(join(root, name)), { recursive: true });
    if (!name.endsWith('/')) await writeFile(join(root, name), text);
  };
  for (const [name, text] of Object.entries(files)) await write(name, text);
  return {
    root,
    path: (name: string) => join(root, name),
    write,
    read: (name: string) => readFile(join(root, name), 'utf8'),
    /** Paths of all files below the root, in order. */
    async list(): Promise<string[]> {
      const entries = await readdir(root, { recursive: true, withFileTypes: true });
      return entries
        .filter((entry) => !entry.isDirectory())
        .map((entry) => relative(root, join(entry.parentPath, entry.name)))
        .sort();
    },
  };
}
