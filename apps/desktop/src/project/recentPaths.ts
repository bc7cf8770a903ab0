import { join } from 'node:path';
import { appLogger, messageOf } from '../log/appLogger';
import { shell } from '../shell';
import { changeJson, readJsonOrSetAside, writeJson } from '../storage/jsonFile';

const MOST = 5;
const recentFile = () => join(shell.app.paths.userData, 'recent-paths.json');

/** Project folders, the last opened first. */
export const readRecentPaths = async (): Promise<string[]> => pathsIn(await readJsonOrSetAside(recentFile()));

const pathsIn = (stored: unknown): string[] =>
  Array.isArray(stored) ? stored.filter((path) => typeof path === 'string') : [];

export async function addRecentPath(folder: string): Promise<void> {
  await changeJson(recentFile(), (stored) =>
    [folder, ...pathsIn(stored).filter((path) => path !== folder)].slice(0, MOST),
  ).catch((failure) => appLogger.warn('state', 'A recent project could not be noted', messageOf(failure)));
}

export const clearRecentPaths = (): Promise<void> => writeJson(recentFile(), []);
