/*
 * Reads the theme settings from a JSON file of their own in the user data folder; when that yields
 * nothing, the default is written there and returned.
 */
import { join } from 'node:path';
import type { AppThemeSettings } from '@pelmor/contract';
import { shell } from '../shell';
import { readJsonOrSetAside, writeJson } from '../storage/jsonFile';

const settingsFile = () => join(shell.app.paths.userData, 'pelmor-settings.json');
const DEFAULTS: AppThemeSettings = { theme: 'dark' };

export async function loadAppThemeSettings(): Promise<AppThemeSettings> {
  const stored = await readJsonOrSetAside(settingsFile());
  if (stored) return stored as AppThemeSettings;
  await writeJson(settingsFile(), DEFAULTS, 2);
  return DEFAULTS;
}
