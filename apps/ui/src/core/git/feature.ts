/*
 * Registers git with the application: its sidebar view, the branch switcher in the status bar, a
 * command and the events of the core. The views are loaded lazily, so their code isn't read with
 * this module. A change in the repository refreshes seven groups of cached queries, one in the
 * working tree just the status, and progress of a clone is relayed without a refresh.
 */
import { GitBranch } from 'lucide-react';
import { lazy } from 'react';
import { cacheKeys } from '../cache/cacheKeys';
import type { Feature } from '../feature/Feature';
import { toggleBranchPicker } from './pickers/useBranchPickerStore';

export const gitFeature = {
  sidebarViews: {
    gitSourceControl: {
      title: 'Source Control',
      icon: GitBranch,
      side: 'left',
      view: lazy(() => import('./SourceControlView')),
    },
  },
  items: [{ slot: 'statusBarLeft', View: lazy(() => import('./pickers/BranchSwitcher')) }],
  commands: [
    {
      name: 'toggleCheckoutBranch',
      label: 'Checkout Branch',
      shortcut: 'ToggleCheckoutBranch',
      action: toggleBranchPicker,
    },
  ],
  coreEvents: {
    'git:changed': {
      settle: 400,
      refreshes: [
        cacheKeys.gitBranches(),
        cacheKeys.gitStatus(),
        cacheKeys.gitLog(),
        cacheKeys.gitStashList(),
        cacheKeys.gitRemoteUrl(),
        // It may have been initialised in a terminal.
        cacheKeys.gitRepos(),
        cacheKeys.gitIsRepo(),
      ],
      relayed: 'whenSettled',
    },
    'git:workingTreeChanged': { refreshes: [cacheKeys.gitStatus()] },
    'git:clone:progress': { relayed: 'atOnce' },
  },
} satisfies Feature;
