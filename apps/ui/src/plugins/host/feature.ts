/*
 * Plugs plugin loading into the app: `start` sets off the first load without returning its
 * promise, the large editor parts follow at idle, and a change of the extensions refreshes the
 * cached data listed here.
 */
import { cacheKeys } from '../../core/cache/cacheKeys';
import type { Feature } from '../../core/feature/Feature';
import { loadEditorParts } from './lateEditorParts';
import { startPlugins } from './reloadPlugins';

export const pluginHostFeature = {
  // The first paint doesn't wait: `PluginProvider` shows the splash meanwhile.
  start: () => void startPlugins(),
  whenIdle: loadEditorParts,
  coreEvents: {
    'extensions:changed': {
      refreshes: [
        cacheKeys.extensions(),
        cacheKeys.panelTabs(),
        cacheKeys.sidebarTabs(),
        cacheKeys.appState(),
        cacheKeys.tabContent(),
      ],
    },
  },
} satisfies Feature;
