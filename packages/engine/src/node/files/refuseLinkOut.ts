import { lstat } from 'node:fs/promises';
import { realTarget } from './fileQueue';
import { pathInside } from './pathInside';

/**
 * For the files that the application writes into projects by itself. Projects come from strangers: through a link that
 * leads out of one, such a write would change any other file of the user.
 */
export async function refuseLinkOut(project: string, path: string): Promise<void> {
  const found = await lstat(path).catch(() => undefined);
  if (found?.isSymbolicLink() && pathInside(realTarget(project), realTarget(path)) === undefined)
    throw new Error(`${path} is a link that leads out of the project, so nothing was written there.`);
}
