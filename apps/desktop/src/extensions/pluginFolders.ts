import { existsSync } from 'node:fs';
import { mkdir, rename } from 'node:fs/promises';
import { join } from 'node:path';
import { isPlainName } from '@pelmor/engine';
import { readFileBytes } from '@pelmor/engine/node';
import { shell } from '../shell';

export const pluginsDir = (...names: string[]) => join(shell.app.paths.userData, 'plugins', ...names);

/** Throws for an id that would lead to another folder. */
export function checkedPluginId(id: unknown): string {
  // The lists `installed.json` and `manifest.json` lie beside the plugins' folders.
  if (!isPlainName(id) || /^(installed|manifest)\.json$/i.test(id))
    throw new Error(`"${id}" is no id of a plugin.`);
  return id;
}

export const coreFolder = (id: string) => pluginsDir('core', checkedPluginId(id));

export const communityFolder = (id: string) => pluginsDir('community', checkedPluginId(id));

export const pluginSettingsFile = (id: string) =>
  join(shell.app.paths.userData, 'plugin-settings', `${checkedPluginId(id)}.json`);

export const shippedBundlesDir = (...names: string[]) =>
  join(shell.app.paths.resources, 'bundled-plugins', ...names);

export const shippedCorePartsDir = (...names: string[]) =>
  join(shell.app.paths.resources, 'bundled-main-plugins', ...names);

/** For files that are only ever read: undefined when one is missing or isn't JSON. */
export const readJsonIfValid = (path: string): Promise<unknown> =>
  readFileBytes(path)
    .then((bytes) => JSON.parse(String(bytes)))
    .catch(() => undefined);

const LEGACY_NAMES = {
  'core-extensions-cache': 'core',
  extensions: 'community',
  'disabled-core-plugins.json': 'core-disabled.json',
  'github-api-cache.json': 'github-cache.json',
};

/** Moves what earlier versions kept directly in the user data folder; what exists in both places stays. */
export async function migratePluginFolders(): Promise<void> {
  await mkdir(pluginsDir(), { recursive: true });
  for (const [oldName, newName] of Object.entries(LEGACY_NAMES)) {
    const [from, to] = [join(shell.app.paths.userData, oldName), pluginsDir(newName)];
    if (existsSync(from) && !existsSync(to)) await rename(from, to).catch(() => {});
  }
}
