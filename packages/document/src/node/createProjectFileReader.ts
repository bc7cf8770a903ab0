import * as promises from 'node:fs/promises';
import { isAbsolute, join, relative, resolve, sep } from 'node:path';
import type { ProjectFileReader } from '../links/LinkExpander';

function isInside(folder: string, path: string): boolean {
  const way = relative(folder, path);
  return way !== '..' && !way.startsWith(`..${sep}`) && !isAbsolute(way);
}

interface FileAccess {
  readFile(path: string, encoding: 'utf8'): string | Promise<string>;
  realpath(path: string): string | Promise<string>;
}

/**
 * Reads files of a project by their project-relative paths. What lies outside the root, by its path or behind a link
 * on disk, can't be read. Without a root the path is used as it is.
 */
export function createProjectFileReader(
  root?: string,
  { readFile, realpath }: FileAccess = promises,
): ProjectFileReader {
  return {
    async readFile(path) {
      try {
        if (root === undefined) return await readFile(path, 'utf8');
        const folder = await realpath(resolve(root));
        const file = await realpath(join(folder, path));
        return isInside(folder, file) ? await readFile(file, 'utf8') : null;
      } catch {
        return null;
      }
    },
  };
}
