import type { UserSettings } from '@pelmor/contract';
import { resetSettings, saveSettings, saveSettingsNow, useSettingsStore } from './settingsStore';

/** Calls back with every change of the settings, from whichever window; gives back what ends it. */
const onChange = (listener: (settings: UserSettings) => void): (() => void) =>
  useSettingsStore.subscribe(({ settings }) => settings && listener(settings));

/** For a screen that shows changes before it saves them. */
const setSettings = (settings: UserSettings): void => useSettingsStore.setState({ settings });

/** The user's settings and how to change them. `save` waits for the end of a burst, `saveImmediate` doesn't. */
export function useSettings() {
  const settings = useSettingsStore((store) => store.settings);
  return {
    settings,
    loading: settings === null,
    save: saveSettings,
    saveImmediate: saveSettingsNow,
    reset: resetSettings,
    setSettings,
    onChange,
  };
}
