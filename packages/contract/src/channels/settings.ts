import { pushed, request } from '../channel';
import type { UserSettings, UserSettingsPatch } from '../records/settings';

export const settingsChannels = {
  'usersettings:get': request<() => UserSettings>(),
  'usersettings:set': request<(patch: UserSettingsPatch) => UserSettings>(),
  'usersettings:reset': request<() => UserSettings>(),
  'usersettings:toggleEarlyAccess':
    request<(enable: boolean) => { confirmed: boolean; settings?: UserSettings }>(),
  'settings:changed': pushed<[settings: UserSettings]>(),
};
