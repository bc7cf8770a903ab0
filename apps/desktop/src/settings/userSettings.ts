import { readFile } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import type { UserSettings, UserSettingsPatch } from '@pelmor/contract';
import { appLogger, messageOf } from '../log/appLogger';
import { windowEventBroadcaster } from '../log/windowEventBroadcaster';
import { shell } from '../shell';
import { readJsonOrSetAside, writeJson } from '../storage/jsonFile';
import { mergeSettings, withoutMisfits } from './mergeSettings';
import { protectPasswords, revealPasswords } from './proxyPasswords';

const settingsFile = () => join(shell.app.paths.userData, 'settings.json');

let current: UserSettings | null = null;
let changes: Promise<unknown> = Promise.resolve();

/** One change after the other, each over the result of the one before. */
function enqueue<Result>(change: () => Promise<Result>): Promise<Result> {
  const result = changes.then(change);
  changes = result.catch(() => {});
  return result;
}

export function getUserSettings(): UserSettings {
  if (!current) throw new Error('The settings are not loaded yet.');
  return current;
}

export const getDefaultProjectsDirectory = (): string => join(shell.app.paths.home, 'Pelmor');

export const loadUserSettings = (): Promise<UserSettings> =>
  enqueue(async () => {
    const defaults = await readDefaults();
    const stored = withoutMisfits(await readStored(), defaults);
    const settings = clamp(normalise(mergeSettings(defaults, await revealPasswords(stored))));
    current = settings;
    // The window doesn't wait for the disk; a failure shows again with the first change.
    protectPasswords(settings)
      .then((safe) => writeJson(settingsFile(), safe, 2))
      .catch((failure) => appLogger.warn('system', 'Settings could not be written', messageOf(failure)));
    return settings;
  });

export const updateUserSettings = (patch: UserSettingsPatch): Promise<UserSettings> =>
  enqueue(() => replace(clamp(normalise(mergeSettings(getUserSettings(), patch)))));

export const resetUserSettings = (): Promise<UserSettings> =>
  enqueue(async () => replace(normalise(await readDefaults())));

async function replace(settings: UserSettings): Promise<UserSettings> {
  await writeJson(settingsFile(), await protectPasswords(settings), 2);
  current = settings;
  windowEventBroadcaster.emitEvent('settings:changed', settings);
  return settings;
}

async function readDefaults(): Promise<UserSettings> {
  try {
    return JSON.parse(await readFile(join(shell.app.paths.resources, 'default.settings.json'), 'utf8'));
  } catch {
    throw new Error('default.settings.json missing or invalid');
  }
}

async function readStored(): Promise<UserSettings> {
  const found = await readJsonOrSetAside(settingsFile());
  const isUsable = typeof found === 'object' && found !== null && !Array.isArray(found);
  const stored = (isUsable ? found : { activity: { first_seen: today() } }) as UserSettings;
  if (shell.app.version.includes('-beta') && !stored.updates?.channel) {
    stored.updates = { ...stored.updates, channel: 'early-access' };
  }
  return stored;
}

const today = () => new Date().toISOString().slice(0, 10);

function normalise(settings: UserSettings): UserSettings {
  const folder = settings.projects?.default_directory;
  const chosen = typeof folder === 'string' ? folder.trim() : '';
  const written = chosen.replace(/^~(?=$|[\\/])/, () => shell.app.paths.home);
  return {
    ...settings,
    cli: settings.cli ?? { installed: false },
    projects: {
      ...settings.projects,
      default_directory: written ? resolve(written) : getDefaultProjectsDirectory(),
    },
  };
}

function clamp(settings: UserSettings): UserSettings {
  const days = settings.history?.retention_days as unknown;
  if (days === undefined) return settings;
  return {
    ...settings,
    history: { ...settings.history, retention_days: Math.min(90, Math.max(1, Number(days) || 2)) },
  };
}
