import { rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { shell } from '../shell';

export type RestoreMode = 'all' | 'last' | 'none';

const flagFile = () => join(shell.app.paths.userData, 'restore-windows-on-relaunch');

/** A restart that the application itself causes brings every window back, whatever the setting. */
export function markRestoreWindowsOnRelaunch(): void {
  try {
    writeFileSync(flagFile(), String(Date.now()));
  } catch {
    // The next start then follows the setting.
  }
}

export function getRestoreMode(setting?: string): RestoreMode {
  try {
    rmSync(flagFile());
    return 'all';
  } catch {
    return setting === 'last' || setting === 'none' ? setting : 'all';
  }
}
