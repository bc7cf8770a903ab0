import { readFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import type { ExtensionCapabilities } from '@pelmor/contract';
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

/** The ids of the core plugins that are switched off in the window. */
export function windowDisabledPath(): string {
  return join(userDataFolder(), 'plugins', 'core-disabled.json');
}

/** The parsed file, or nothing when it is missing or isn't JSON. */
export function readJsonFile(path: string): unknown {
  try {
    return JSON.parse(readFileSync(path, 'utf8'));
  } catch {
    return undefined;
  }
}

/** What the manifest in a plugin's folder says of its blocks. */
export function capabilitiesIn(folder: string): ExtensionCapabilities | undefined {
  const manifest = readJsonFile(join(folder, 'manifest.json'));
  return isRecord(manifest) && isRecord(manifest.capabilities) ? manifest.capabilities : undefined;
}
