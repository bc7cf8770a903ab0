import type { SettingsTable } from '../settingsTable';

export interface ProxyEntry {
  id: string;
  name: string;
  host: string;
  port: number;
  auth: boolean;
  username?: string;
  password?: string;
  excludedDomains?: string[];
}

type Choices = {
  [Section in keyof SettingsTable]: {
    [Key in keyof SettingsTable[Section]]: SettingsTable[Section][Key] extends { default: infer Value }
      ? Value
      : never;
  };
};

/** What the application notes in the same file. */
interface Notes {
  proxy: { activeProxyId?: string };
  updates: { last_run_version?: string };
  cli: { installedVersion?: string; declinedVersion?: string };
  ui: { last_seen_version?: string; show_whats_new_after_update?: boolean };
  activity?: { first_seen?: string; last_active?: string; install_code?: boolean };
  plugins?: { seen_community?: string[] };
}

/** The sections of the settings file. Keys that no part of the application knows are kept. */
export type UserSettings = Choices & Notes;

/** Part of the settings; a key that is present without a value is removed. */
export type UserSettingsPatch = { [Section in keyof UserSettings]?: Partial<UserSettings[Section]> };

/** What windows read at their start, apart from the user's settings. */
export interface AppThemeSettings {
  theme: string;
  [key: string]: unknown;
}
