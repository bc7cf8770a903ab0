/*
 * Opens the user settings to the pages: reads are answered from memory, changes and resets go to
 * `userSettings`, and the early access switch also gets the window to ask in.
 */
import { settingsChannels } from '@pelmor/contract';
import { registerChannels } from '../ipc/registerChannels';
import { toggleEarlyAccess } from './toggleEarlyAccess';
import { getUserSettings, resetUserSettings, updateUserSettings } from './userSettings';

export function registerUserSettingsHandlers(): void {
  registerChannels(settingsChannels, {
    'usersettings:get': () => getUserSettings(),
    'usersettings:set': (_event, patch) => updateUserSettings(patch),
    'usersettings:reset': () => resetUserSettings(),
    'usersettings:toggleEarlyAccess': (event, enable) => toggleEarlyAccess(enable, event.window),
  });
}
