import { readFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';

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
  const home = homedir();
  const folder =
    process.platform === 'darwin'
      ? join(home, 'Library', 'Application Support')
      : process.platform === 'win32'
        ? (process.env.APPDATA ?? join(home, 'AppData', 'Roaming'))
        : (process.env.XDG_CONFIG_HOME ?? join(home, '.config'));
  return join(folder, 'Pelmor', 'plugins', 'core-disabled.json');
}

/** The parsed file, or nothing when it is missing or isn't JSON. */
export function readJsonFile(path: string): unknown {
  try {
    return JSON.parse(readFileSync(path, 'utf8'));
  } catch {
    return undefined;
  }
}

export function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}
