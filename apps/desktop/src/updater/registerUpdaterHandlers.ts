/*
 * Connects the updater's channels to their handlers and starts the scheduled checks, which need a
 * packaged build and an update address. The first comes 10 seconds after registration, the others
 * at each full hour from it.
 */
import { serverAddresses, updaterChannels } from '@pelmor/contract';
import { registerChannels } from '../ipc/registerChannels';
import { getUserSettings } from '../settings/userSettings';
import { shell } from '../shell';
import { getUpdaterLogPath, readUpdaterLog } from './updaterLog';
import { getUpdaterState } from './updaterState';

const FIRST_CHECK_MS = 10_000;
const CHECK_EVERY_MS = 3_600_000;

/**
 * Loaded at the first check; later imports give the same module with its state.
 */
const checks = () => import('./updateChecks');

export function registerUpdaterHandlers(): void {
  registerChannels(updaterChannels, {
    'app:checkForUpdates': async (_event, channel) => (await checks()).checkForUpdatesNow(channel),
    'app:getUpdateState': () => ({ state: getUpdaterState() }),
    'app:getUpdaterLogPath': getUpdaterLogPath,
    'app:readUpdaterLog': readUpdaterLog,
  });
  setupAutoUpdater();
}

function setupAutoUpdater(): void {
  if (!shell.app.isPackaged || !serverAddresses().updates) return;
  // The channel is read at each check, so a changed setting counts from the next one.
  const check = async () => (await checks()).checkOnSchedule(getUserSettings().updates.channel);
  setTimeout(check, FIRST_CHECK_MS).unref();
  setInterval(check, CHECK_EVERY_MS).unref();
}
