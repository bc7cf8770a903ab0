import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { basename, dirname, join } from 'node:path';
import { type ExtensionCapabilities, messageOf } from '@pelmor/contract';
import { isRecord } from '@pelmor/engine';
import { userDataFolder } from '@pelmor/shell/userDataFolder';

/** The runner's own folder; the window keeps its plugins elsewhere. */
export function runnerFolder(...names: string[]): string {
  return join(homedir(), '.pelmor', ...names);
}

/** Beside the built program. */
export const shippedRunnersFolder = join(import.meta.dirname, 'bundled-runners');

export function shippedRunnerPath(id: string): string {
  return join(shippedRunnersFolder, `${id}-runner.js`);
}

export function downloadedRunnerPath(id: string): string {
  return runnerFolder('extensions', id, 'runner.js');
}

/** The ids of the core plugins that are switched off in the window, or uninstalled there. */
export function windowListPath(list: 'disabled' | 'uninstalled'): string {
  return join(userDataFolder(), 'plugins', `core-${list}.json`);
}

/** The parsed file, or nothing when it is missing or isn't JSON. */
export function readJsonFile(path: string): unknown {
  try {
    return JSON.parse(readFileSync(path, 'utf8'));
  } catch {
    return undefined;
  }
}

/**
 * The parsed list of installed plugins, or nothing when there is none. Taking a damaged one for that would send requests
 * without the plugin that signs them.
 */
export function readPluginList<Value>(
  path: string,
  isList: (value: unknown) => value is Value,
): Value | undefined {
  if (!existsSync(path)) {
    const aside = findSetAside(path);
    if (!aside) return undefined;
    throw new Error(
      `The window could not read the list of its plugins, and set it aside: ${aside}\n  Install them again there, or remove that file if you need none.`,
    );
  }
  try {
    const list: unknown = JSON.parse(readFileSync(path, 'utf8'));
    if (isList(list)) return list;
  } catch (error) {
    throw damagedList(path, messageOf(error));
  }
  throw damagedList(path, 'It holds something else.');
}

export const damagedList = (path: string, reason: string) =>
  new Error(
    `The list of plugins in ${path} is damaged: ${reason}\n  Mend it, or remove it if you need none.`,
  );

function findSetAside(path: string): string | undefined {
  const folder = dirname(path);
  const names = existsSync(folder) ? readdirSync(folder) : [];
  const name = names.find((other) => other.startsWith(`${basename(path)}.broken-`));
  return name && join(folder, name);
}

/** What the manifest in a plugin's folder says of its blocks. */
export function capabilitiesIn(folder: string): ExtensionCapabilities | undefined {
  const manifest = readJsonFile(join(folder, 'manifest.json'));
  return isRecord(manifest) && isRecord(manifest.capabilities) ? manifest.capabilities : undefined;
}
