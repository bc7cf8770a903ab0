import { isRecord, sanitizeUserSettings, type UserSettings, type UserSettingsPatch } from '@pelmor/contract';
import { create } from 'zustand';
import { bridge } from '../bridge';
import { showFailure } from '../elements/showFailure';
import { applyTheme, lastTheme, showTheme } from '../theme/applyTheme';
import { applySettingsVariables } from './applySettingsVariables';

declare global {
  interface Window {
    /** The current settings, for plugins and other code outside the component tree. */
    __pelmorSettings?: UserSettings;
  }
}

const SAVE_DELAY_MS = 250;

/** The page's one copy of the user's settings: the core's, with what is still to be saved. */
export const useSettingsStore = create<{ settings: UserSettings | null }>()(() => ({ settings: null }));

let pending: UserSettingsPatch = {};
let timer: ReturnType<typeof setTimeout> | undefined;

function takeSettings(received: UserSettings): UserSettings {
  const settings = sanitizeUserSettings(withPatch(received, pending));
  useSettingsStore.setState({ settings });
  window.__pelmorSettings = settings;
  applySettingsVariables(settings);
  void showTheme(settings.appearance.theme);
  return settings;
}

/** Reads the settings and follows every change that any window makes; for the boot alone. */
export async function startSettings(): Promise<void> {
  bridge.userSettings.onChange(takeSettings);
  // Most likely the theme is still the last one, so both are read together.
  const [settings] = await Promise.all([bridge.userSettings.get(), applyTheme(lastTheme())]);
  await showTheme(settings.appearance.theme);
  takeSettings(settings);
  window.addEventListener('pagehide', savePendingSettings);
}

/** Lays a patch over settings, or over an earlier patch. */
function withPatch<Settings extends UserSettings | UserSettingsPatch>(
  settings: Settings,
  patch: UserSettingsPatch,
): Settings {
  const merged: Record<string, unknown> = { ...settings };
  for (const [section, values] of Object.entries(patch)) {
    const earlier = merged[section];
    merged[section] = isRecord(earlier) && isRecord(values) ? { ...earlier, ...values } : values;
  }
  return merged as Settings;
}

/** Sends what changed, with all that still waits, and nothing else: the core merges it. */
export async function saveSettingsNow(patch: UserSettingsPatch = {}): Promise<UserSettings> {
  clearTimeout(timer);
  const changes = withPatch(pending, patch);
  pending = {};
  try {
    return takeSettings(await bridge.userSettings.set(changes));
  } catch (failure) {
    // What waited is shown already.
    takeSettings(await bridge.userSettings.get());
    throw failure;
  }
}

export const showSaveFailure = showFailure('The settings could not be saved');

/** Shows a change at once, and saves it a moment after the last one of a burst. */
export function saveSettings(patch: UserSettingsPatch): void {
  pending = withPatch(pending, patch);
  const { settings } = useSettingsStore.getState();
  if (settings) takeSettings(settings);
  clearTimeout(timer);
  timer = setTimeout(savePendingSettings, SAVE_DELAY_MS);
}

/** Sends what waits for the end of a burst. */
export async function savePendingSettings(): Promise<void> {
  if (Object.keys(pending).length > 0) await saveSettingsNow().catch(showSaveFailure);
}

export async function resetSettings(): Promise<UserSettings> {
  // A change that still waits would outlive the reset.
  void savePendingSettings();
  return takeSettings(await bridge.userSettings.reset());
}
