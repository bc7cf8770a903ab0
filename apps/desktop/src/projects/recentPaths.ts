import { join } from 'node:path';
import { shell } from '../shell';
import { readJsonOrSetAside, writeJson } from '../storage/jsonFile';

const MOST = 5;
const recentFile = () => join(shell.app.paths.userData, 'recent-paths.json');

/** Project folders, the last opened first. */
export async function readRecentPaths(): Promise<string[]> {
  const paths = await readJsonOrSetAside(recentFile());
  return Array.isArray(paths) ? paths.filter((path) => typeof path === 'string') : [];
}

export async function addRecentPath(folder: string): Promise<void> {
  const others = (await readRecentPaths()).filter((path) => path !== folder);
  await writeJson(recentFile(), [folder, ...others].slice(0, MOST));
}

export const clearRecentPaths = (): Promise<void> => writeJson(recentFile(), []);
