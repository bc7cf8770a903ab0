/*
 * Registers the settings tab with its title, icon, drafts and a screen whose code is loaded on
 * demand or preloaded through `whenIdle`.
 */
import { preloadable } from '@pelmor/sdk/ui';
import { Settings } from 'lucide-react';
import type { Feature } from '../feature/Feature';
import type { TabScreenProps } from '../tabs/tabTypes';
import { settingsDrafts } from './typedSettings';

/**
 * The named export is passed on as `default`.
 */
const screen = preloadable<TabScreenProps>(async () => ({
  default: (await import('./SettingsTab')).SettingsTab,
}));

export const settingsTabFeature = {
  tabTypes: {
    settings: { title: 'Settings', icon: Settings, screen, drafts: settingsDrafts },
  },
  whenIdle: screen.preload,
} satisfies Feature;
