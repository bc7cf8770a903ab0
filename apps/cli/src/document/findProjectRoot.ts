import { existsSync } from 'node:fs';
import { homedir } from 'node:os';
import { dirname, join, resolve } from 'node:path';
import { pathInside } from '@pelmor/engine/node';
import { isPlanted } from './isPlanted';

/** The nearest folder above a document that is a project: one with a `.pelmor` folder, else the root of a repository. */
export function findProjectRoot(documentPath: string): string | undefined {
  const folders = foldersAbove(documentPath);
  const holds = (folder: string, name: string, sign = '') =>
    existsSync(join(folder, name, sign)) && !isPlanted(join(folder, name), documentPath);
  // In the home folder, `.pelmor` also holds this program's own files, and a repository may be one of settings.
  const isHome = (folder: string) => folder === homedir();
  return (
    folders.find((folder) => holds(folder, '.pelmor', isHome(folder) ? '.pelmor-projects' : '')) ??
    folders.find((folder) => !isHome(folder) && holds(folder, '.git'))
  );
}

/** Up to where a document inherits: of its project, else of the working folder, as long as it lies there. */
export function inheritanceRoot(documentPath: string, projectRoot: string | undefined): string {
  const folder = dirname(resolve(documentPath));
  return projectRoot ?? (pathInside(process.cwd(), folder) === undefined ? folder : process.cwd());
}

function foldersAbove(path: string): string[] {
  const folder = dirname(resolve(path));
  return folder === resolve(path) ? [] : [folder, ...foldersAbove(folder)];
}
