import { cacheKeys } from '../cache/cacheKeys';
import type { Feature } from '../feature/Feature';
import { clearDeletedEnvironment } from './clearDeletedEnvironment';
import { EnvironmentButton, environmentPicker } from './picker/EnvironmentButton';

/** Their keys don't name the project, and no timer reads them again. */
const ofAnotherProject = {
  refreshes: [
    cacheKeys.environments(),
    cacheKeys.environmentKeys(),
    cacheKeys.envProfiles(),
    cacheKeys.envProfileFiles(),
    cacheKeys.variableKeys(),
    cacheKeys.variableData(),
  ],
};

export const environmentFeature = {
  start: clearDeletedEnvironment,
  items: [{ slot: 'titleBarLeft', order: 10, View: EnvironmentButton }],
  commands: [
    {
      name: 'toggleEnvironmentPicker',
      label: 'Select Environment',
      shortcut: 'ToggleEnvSelector',
      action: environmentPicker.toggle,
    },
  ],
  whenIdle: environmentPicker.preload,
  coreEvents: {
    'pelmor:yaml-changed': {
      refreshes: [cacheKeys.environments(), cacheKeys.environmentKeys(), cacheKeys.fileEnvironment()],
      relayed: 'atOnce',
    },
    'folder:opened': ofAnotherProject,
    'directory:close-project': ofAnotherProject,
  },
} satisfies Feature;
