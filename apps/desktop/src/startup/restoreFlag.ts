import { rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { getUserSettings } from '../settings/userSettings';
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

export function getRestoreMode(): RestoreMode {
  try {
    rmSync(flagFile());
    return 'all';
  } catch {
    const mode = getUserSettings().startup?.restore_windows;
    return mode === 'last' || mode === 'none' ? mode : 'all';
  }
}
