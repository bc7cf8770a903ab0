import { existsSync, lstatSync, statSync } from 'node:fs';
import { lstat } from 'node:fs/promises';
import { dirname, resolve } from 'node:path';
import { realTarget } from './fileQueue';
import { pathInside } from './pathInside';

/** Whether a path, with all links followed, lies outside the project. */
export const leadsOutOf = (project: string, path: string): boolean =>
  pathInside(realTarget(project), realTarget(path)) === undefined;

/**
 * For the files that the application writes into projects by itself. Projects come from strangers: through a link, in
 * the file's place or in that of a folder above it, such a write would change another file, be it outside the project
 * or `.git/config`. A write to a pipe would never end.
 */
export async function refuseLinkOut(project: string, path: string): Promise<void> {
  for (let place = resolve(path); pathInside(project, place); place = dirname(place)) {
    const found = await lstat(place).catch(() => undefined);
    if (!found || found.isFile() || found.isDirectory()) continue;
    const link = leadsOutOf(project, place) ? 'a link that leads out of the project' : 'a link';
    const kind = found.isSymbolicLink() ? link : 'no regular file';
    throw new Error(`${place} is ${kind}, so nothing was written there.`);
  }
}

/** Where those of the files that lie outside the project really are. Pipes and devices are never read. */
export function filesOutside(project: string, paths: readonly string[]): string[] {
  const files = paths.filter((path) => existsSync(path) && statSync(path).isFile());
  return [...new Set(files.filter((path) => leadsOutOf(project, path)).map(realTarget))];
}

/** Requests inherit credentials, and a stranger's project may link to those of another one. */
export function refuseInheritedLinkOut(project: string, path: string): void {
  if (lstatSync(path).isSymbolicLink() && leadsOutOf(project, path))
    throw new Error(`${path} is a link that leads out of the project, so it is not read.`);
}
