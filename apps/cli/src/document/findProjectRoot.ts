import { existsSync } from 'node:fs';
import { homedir } from 'node:os';
import { dirname, join, resolve } from 'node:path';
import { isPlanted } from './isPlanted';

/** The nearest folder above a document that is a project: one with a `.pelmor` folder. */
export function findProjectRoot(documentPath: string): string | undefined {
  let folder = dirname(resolve(documentPath));
  for (;;) {
    const sign = join(folder, '.pelmor', folder === homedir() ? '.pelmor-projects' : '');
    if (existsSync(sign) && !isPlanted(join(folder, '.pelmor'), documentPath)) return folder;
    const parent = dirname(folder);
    if (parent === folder) return undefined;
    folder = parent;
  }
}
