import { readdir, stat } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import type { WindowAppState } from '@pelmor/contract';
import { getUserSettings } from '../settings/userSettings';
import { shell } from '../shell';
import { listAutosaveIds } from '../windows/autosave';
import { panelsOf } from '../windows/layout';
import { windowManager } from '../windows/windowManager';
import { markerFile } from './projectMarker';
import { readRecentPaths } from './recentPaths';

const isFile = (path: string) =>
  stat(path).then(
    (found) => found.isFile(),
    () => false,
  );
const isFolder = (path: string) =>
  stat(path).then(
    (found) => found.isDirectory(),
    () => false,
  );

/** Two spellings of one folder are one project. */
const keyOf = (path: string) =>
  shell.app.platform === 'win32' ? resolve(path).toLowerCase() : resolve(path);

async function projectsInDefaultFolder(): Promise<string[]> {
  const parent = getUserSettings().projects.default_directory;
  const names = await readdir(parent).catch(() => []);
  const folders = names.map((name) => join(parent, name));
  const marked = await Promise.all(folders.map((folder) => isFile(markerFile(folder))));
  return folders.filter((_, index) => marked[index]);
}

/**
 * The projects that any window has shown and those in the user's projects folder, the last opened first. One that is
 * missing just now is left out; its tabs stay in the state, for it may lie on a disk that comes back. With drafts in
 * this window it is listed all the same: nothing else leads to them.
 */
export async function listProjects(
  state: WindowAppState,
): Promise<{ projects: string[]; activeProject: string | null }> {
  const known = new Map<string, { path: string; hidden?: boolean }>();
  const inFolder = await projectsInDefaultFolder();
  for (const { state: other } of windowManager.getAllWindows()) {
    for (const [path, { hidden }] of Object.entries(other?.directories ?? {})) {
      if (!known.has(keyOf(path))) known.set(keyOf(path), { path, hidden });
    }
  }
  for (const path of inFolder) known.set(keyOf(path), { path });
  for (const [path, { hidden }] of Object.entries(state.directories))
    known.set(keyOf(path), { path, hidden });

  const recent = (await readRecentPaths()).map(keyOf).reverse();
  const shown = [...known.values()]
    .filter(({ hidden }) => !hidden)
    .map(({ path }) => path)
    .sort((one, other) => recent.indexOf(keyOf(other)) - recent.indexOf(keyOf(one)));
  const present = await Promise.all(shown.map(isFolder));
  const drafts = new Set(await listAutosaveIds());
  const holdsDraft = (path: string) =>
    panelsOf(state.directories[path]?.layout).some(({ tabs }) => tabs.some(({ id }) => drafts.has(id)));
  const { activeDirectory } = state;
  const isGone = activeDirectory && !(await isFolder(activeDirectory));
  return {
    projects: shown.filter((path, index) => present[index] || holdsDraft(path)),
    activeProject: isGone ? '' : activeDirectory,
  };
}
