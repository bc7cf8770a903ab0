import { Settings } from 'lucide-react';
import { preloadable } from '../elements/preloadable';
import type { Feature } from '../feature/Feature';
import type { TabScreenProps } from '../tabs/tabTypes';

const screen = preloadable<TabScreenProps>(async () => ({
  default: (await import('./SettingsTab')).SettingsTab,
}));

export const settingsTabFeature = {
  tabTypes: { settings: { title: 'Settings', icon: Settings, screen, keepsDocuments: true } },
  whenIdle: screen.preload,
} satisfies Feature;
