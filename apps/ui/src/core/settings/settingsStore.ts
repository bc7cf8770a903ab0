import type { UserSettings, UserSettingsPatch } from '@pelmor/contract';
import { toast } from 'sonner';
import { create } from 'zustand';
import { bridge } from '../bridge';
import { applyTheme, lastTheme, showTheme } from '../theme/applyTheme';
import { applySettingsVariables } from './applySettingsVariables';
import { sanitizeUserSettings } from './sanitizeUserSettings';

declare global {
  interface Window {
    /** The current settings, for plugins and other code outside the component tree. */
    __pelmorSettings?: UserSettings;
  }
}

const SAVE_DELAY_MS = 250;

/** The page's one copy of the user's settings, as the core last sent them. */
export const useSettingsStore = create<{ settings: UserSettings | null }>()(() => ({ settings: null }));

export function takeSettings(received: UserSettings): UserSettings {
  const settings = sanitizeUserSettings(received);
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
  window.addEventListener('pagehide', sendPending);
}

let pending: UserSettingsPatch = {};
let timer: ReturnType<typeof setTimeout> | undefined;

function mergePatches(first: UserSettingsPatch, second: UserSettingsPatch): UserSettingsPatch {
  const merged = { ...first };
  for (const [section, values] of Object.entries(second)) {
    const earlier = merged[section];
    const isMergeable = typeof earlier === 'object' && typeof values === 'object' && !Array.isArray(values);
    merged[section] = isMergeable ? { ...earlier, ...values } : values;
  }
  return merged;
}

/** Sends what changed, with all that still waits, and nothing else: the core merges it. */
export async function saveSettingsNow(patch: UserSettingsPatch = {}): Promise<UserSettings> {
  clearTimeout(timer);
  const changes = mergePatches(pending, patch);
  pending = {};
  return takeSettings(await bridge.userSettings.set(changes));
}

/** Saves a moment after the last change of a burst; no change of the burst is lost. */
export function saveSettings(patch: UserSettingsPatch): void {
  pending = mergePatches(pending, patch);
  clearTimeout(timer);
  timer = setTimeout(sendPending, SAVE_DELAY_MS);
}

function sendPending(): void {
  if (Object.keys(pending).length === 0) return;
  saveSettingsNow().catch((failure: Error) => {
    toast.error('The settings could not be saved', { description: failure.message });
  });
}

export async function resetSettings(): Promise<UserSettings> {
  return takeSettings(await bridge.userSettings.reset());
}
