import type { FileWatchEvent } from '@pelmor/contract';
import { cacheKeys } from '../cache/cacheKeys';
import type { Feature } from '../feature/Feature';
import { environmentFileKeys } from './environmentMutations';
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

/** Profiles come and go with their files, and with their folder. */
const profileFiles = {
  settle: 100,
  refreshes: ({ path }: Pick<FileWatchEvent, 'path'>) =>
    /(\.pelmor|-(public|private)\.yaml)$/.test(path) ? environmentFileKeys : [],
};

export const environmentFeature = {
  items: [{ slot: 'titleBarLeft', order: 10, View: EnvironmentButton }],
  commands: [
    {
      name: 'toggleEnvironmentPicker',
      label: 'Select Environment',
      shortcut: 'ToggleEnvSelector',
      keyWorksIn: ['editor', 'terminal'],
      action: environmentPicker.toggle,
    },
  ],
  whenIdle: environmentPicker.preload,
  coreEvents: {
    'pelmor:yaml-changed': { settle: 50, refreshes: environmentFileKeys },
    'file:new': profileFiles,
    'file:delete': profileFiles,
    'directory:delete': { settle: 100, refreshes: environmentFileKeys },
    'folder:opened': ofAnotherProject,
    'directory:close-project': ofAnotherProject,
  },
} satisfies Feature;
