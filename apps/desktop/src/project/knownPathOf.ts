import { realpath } from 'node:fs/promises';
import { resolve } from 'node:path';
import { windowManager } from '../windows/windowManager';

const realPathOf = (path: string) => realpath(path).catch(() => null);

/** The path that a chosen folder has as a project already: one that is reached through a link has tabs only once. */
export async function knownPathOf(folder: string): Promise<string> {
  const path = resolve(folder);
  const known = windowManager.getAllWindows().flatMap(({ state }) => Object.keys(state?.directories ?? {}));
  const wanted = known.includes(path) ? null : await realPathOf(path);
  if (!wanted) return path;
  const places = await Promise.all(known.map(realPathOf));
  return known[places.indexOf(wanted)] ?? path;
}
