import type { WindowAppState } from '@pelmor/contract';
import { pathInside } from '@pelmor/engine/node';
import { isPathLocked } from './projectMarker';

/** Whether a file lies in a locked project of the window, shown or not; the innermost one counts. */
export async function isLockedInWindow(
  { directories, activeDirectory }: WindowAppState,
  path: string | null,
): Promise<boolean> {
  if (!path) return false;
  const projects = [...Object.keys(directories), activeDirectory ?? ''];
  const around = projects.filter((project) => project && pathInside(project, path) !== undefined);
  const [project] = around.sort((a, b) => b.length - a.length);
  return project !== undefined && isPathLocked(project, path);
}
