import { isAbsolute, relative, sep } from 'node:path';

/** The path below a folder, empty for the folder itself, undefined for what lies outside it. Follows no links. */
export function pathInside(folder: string, path: string): string | undefined {
  const below = relative(folder, path);
  return below === '..' || below.startsWith(`..${sep}`) || isAbsolute(below) ? undefined : below;
}
