/*
 * Holds the user settings in memory and keeps `settings.json` in step with them.
 * `loadUserSettings` has to finish before `getUserSettings` can answer. Loads, updates and resets
 * take turns in one queue; the latter two write the file, then replace the settings in memory and
 * tell the windows. Passwords are readable in memory and protected in the file.
 */
import { readFile } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import {
  enqueue,
  isRecord,
  sanitizeUserSettings,
  settingsTable,
  type UserSettings,
  type UserSettingsPatch,
} from '@pelmor/contract';
import { appLogger, messageOf } from '../log/appLogger';
import { windowEventBroadcaster } from '../log/windowEventBroadcaster';
import { shell } from '../shell';
import { readJsonOrSetAside, writeJson } from '../storage/jsonFile';
import { mergeSettings, withoutMisfits } from './mergeSettings';
import { protectPasswords, revealPasswords } from './proxyPasswords';

const settingsFile = () => join(shell.app.paths.userData, 'settings.json');

/** What the file holds. */
let stored: UserSettingsPatch | null = null;
/** The same, with a default in place of each value that can't be used. */
let current: UserSettings | null = null;

/** One change after the other, each over the result of the one before. */
const queued = <Result>(change: () => Promise<Result>) => enqueue('user settings', change);

/**
 * Gives out the object itself, not a copy. A change puts a new object in its place, so one taken
 * earlier keeps the old values.
 */
export function getUserSettings(): UserSettings {
  if (!current) throw new Error('The settings are not loaded yet.');
  return current;
}

function keep(settings: UserSettingsPatch): UserSettings {
  stored = settings;
  current = sanitizeUserSettings(settings);
  return current;
}

export const loadUserSettings = (): Promise<UserSettings> =>
  queued(async () => {
    const defaults = await readDefaults();
    // Misfits go before the merge: `appearance: null` would otherwise replace the whole section of
    // defaults.
    const found = withoutMisfits(await readStored(), defaults);
    const settings = clamp(normalise(mergeSettings(defaults, await revealPasswords(found))));
    // The window doesn't wait for the disk; a failure shows again with the first change.
    protectPasswords(settings)
      .then((safe) => writeJson(settingsFile(), safe, 2))
      .catch((failure) => appLogger.warn('system', 'Settings could not be written', messageOf(failure)));
    return keep(settings);
  });

/**
 * Builds on `stored`, not on `current`, so a value that can't be used stays in the file and isn't
 * overwritten by its default.
 */
export const updateUserSettings = (patch: UserSettingsPatch): Promise<UserSettings> =>
  queued(() => replace(clamp(normalise(mergeSettings(stored ?? {}, patch)))));

const resetSteps: (() => Promise<unknown>)[] = [];

/** For files that a setting has put elsewhere: they go first, and when one can't, nothing is reset. */
export const beforeSettingsReset = (step: () => Promise<unknown>) => void resetSteps.push(step);

export async function resetUserSettings(): Promise<UserSettings> {
  // Runs outside the queue, so a step can change settings itself without waiting for the reset
  // that waits for it.
  for (const step of resetSteps) await step();
  // Nothing is merged here, so keys that the defaults don't have disappear as well.
  return queued(async () => replace(normalise(await readDefaults())));
}

async function replace(settings: UserSettingsPatch): Promise<UserSettings> {
  // The file comes first: when the write fails, memory and windows stay with the old settings.
  await writeJson(settingsFile(), await protectPasswords(settings), 2);
  const changed = keep(settings);
  windowEventBroadcaster.emitEvent('settings:changed', changed);
  return changed;
}

async function readDefaults(): Promise<UserSettingsPatch> {
  try {
    return JSON.parse(await readFile(join(shell.app.paths.resources, 'default.settings.json'), 'utf8'));
  } catch {
    throw new Error('default.settings.json missing or invalid');
  }
}

async function readStored(): Promise<UserSettingsPatch> {
  const found = await readJsonOrSetAside(settingsFile());
  // When no record is found, the settings start with today as the first day seen.
  const stored = (isRecord(found) ? found : { activity: { first_seen: today() } }) as UserSettingsPatch;
  // A beta starts on early access only when no channel is stored; a stored `stable` stays.
  if (shell.app.version.includes('-beta') && !stored.updates?.channel) {
    stored.updates = { ...stored.updates, channel: 'early-access' };
  }
  return stored;
}

/**
 * The first ten characters are the date in UTC, which can differ from the local day.
 */
const today = () => new Date().toISOString().slice(0, 10);

function normalise(settings: UserSettingsPatch): UserSettingsPatch {
  const standard = settingsTable.projects.default_directory.default;
  const folder = settings.projects?.default_directory;
  const chosen = typeof folder === 'string' ? folder.trim() : '';
  // Only a `~` that stands alone or before a slash means the home folder: `~/work` is expanded,
  // `~work` is not. The replacement is a function, so that a `$` in the home path isn't taken for
  // a pattern.
  const written = chosen.replace(/^~(?=$|[\\/])/, () => shell.app.paths.home);
  const isChosen = written !== '' && written !== standard;
  return {
    ...settings,
    projects: {
      ...settings.projects,
      default_directory: isChosen ? resolve(written) : join(shell.app.paths.home, standard),
    },
  };
}

function clamp(settings: UserSettingsPatch): UserSettingsPatch {
  const days = settings.history?.retention_days;
  if (days === undefined) return settings;
  const { min, max, default: standard } = settingsTable.history.retention_days;
  // Text that is no number, and 0 too, becomes the default rather than the minimum; other values
  // are moved into the range. A missing value has already returned above.
  const retention_days = Math.min(max, Math.max(min, Number(days) || standard));
  return { ...settings, history: { ...settings.history, retention_days } };
}
