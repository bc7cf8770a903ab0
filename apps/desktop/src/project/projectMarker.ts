import { mkdir } from 'node:fs/promises';
import { basename, dirname, join, resolve, sep } from 'node:path';
import { pathInside, queueForFile, readFileBytes, refuseLinkOut, writeFileAtomic } from '@pelmor/engine/node';

/** What makes a folder a project of the workbench. */
export interface ProjectMarker {
  project: string;
  locked?: true;
}

const OWN_FOLDER = '.pelmor';
export const markerFile = (project: string): string => join(project, OWN_FOLDER, '.pelmor-projects');

/** Null for a folder without a marker, or with one that can't be read. */
export async function readProjectMarker(project: string): Promise<ProjectMarker | null> {
  try {
    const marker = JSON.parse((await readFileBytes(markerFile(project))).toString('utf8'));
    return typeof marker?.project === 'string' ? marker : null;
  } catch {
    return null;
  }
}

export async function writeProjectMarker(project: string, marker: ProjectMarker): Promise<void> {
  await refuseLinkOut(project, markerFile(project));
  await mkdir(dirname(markerFile(project)), { recursive: true });
  await writeFileAtomic(markerFile(project), JSON.stringify(marker));
}

const changeMarker = (
  project: string,
  name: string,
  isLocked: (marker: ProjectMarker | null) => boolean,
): Promise<void> =>
  queueForFile(markerFile(project), async () => {
    const marker = await readProjectMarker(project);
    await writeProjectMarker(project, {
      project: marker?.project ?? name,
      ...(isLocked(marker) && { locked: true }),
    });
  });

/** Makes a folder a project; one that is a project already keeps its name and its lock. */
export async function ensureProjectMarker(folder: string, name = basename(resolve(folder))): Promise<void> {
  await changeMarker(folder, name, (marker) => marker?.locked === true);
}

export const isProjectLocked = async (project: string): Promise<boolean> =>
  (await readProjectMarker(project))?.locked === true;

export async function setProjectLocked(project: string, locked: boolean): Promise<boolean> {
  await changeMarker(project, basename(resolve(project)), () => locked);
  return locked;
}

/** Whether the lock of its project protects a path. Environments and history stay writable. */
export async function isPathLocked(project: string, path: string): Promise<boolean> {
  const below = pathInside(project, path);
  if (below === undefined || below.split(sep)[0] === OWN_FOLDER) return false;
  return isProjectLocked(project);
}
