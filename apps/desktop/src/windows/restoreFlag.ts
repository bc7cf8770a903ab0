import { rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { UserSettings } from '@pelmor/contract';
import { shell } from '../shell';

export type RestoreMode = UserSettings['startup']['restore_windows'];

const flagFile = () => join(shell.app.paths.userData, 'restore-windows-on-relaunch');

/** A restart that the application itself causes brings every window back, whatever the setting. */
export function markRestoreWindowsOnRelaunch(): void {
  try {
    writeFileSync(flagFile(), String(Date.now()));
  } catch {
    // The next start then follows the setting.
  }
}

export function getRestoreMode(setting: RestoreMode): RestoreMode {
  try {
    rmSync(flagFile());
    return 'all';
  } catch {
    return setting;
  }
}
