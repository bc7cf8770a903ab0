import { resetSettings, saveSettings, saveSettingsNow, useSettingsStore } from './settingsStore';

/** The user's settings and how to change them. `save` waits for the end of a burst, `saveImmediate` doesn't. */
export function useSettings() {
  const settings = useSettingsStore((store) => store.settings);
  return {
    settings,
    loading: settings === null,
    save: saveSettings,
    saveImmediate: saveSettingsNow,
    reset: resetSettings,
  };
}
