/*
 * Registers git with the application: the source control view, the branch switcher, two commands
 * and the reactions to the core's events. Views are imported lazily, and the picker's preload is
 * handed over as work for idle time. Events from the core name the cached queries that they make
 * stale.
 */
import { GitBranch } from 'lucide-react';
import { lazy } from 'react';
import { cacheKeys } from '../cache/cacheKeys';
import { Later } from '../elements/Later';
import type { Feature } from '../feature/Feature';
import { branchPicker } from './pickers/useBranchPickerStore';
import { showSourceControl } from './showSourceControl';

/**
 * Created once at module level: a lazy component made during a render would be a new type each
 * time and lose its state.
 */
const BranchSwitcher = lazy(() => import('./pickers/BranchSwitcher'));

/** Its code would be read between the window's first render and its first paint. */
function LateBranchSwitcher() {
  return (
    <Later isShown={false}>
      <BranchSwitcher />
    </Later>
  );
}

/**
 * Checked with satisfies, which keeps the literal types of the names. A new git query that a
 * change in the repository can make stale needs its key under git:changed, or it shows old data
 * until something else refreshes it.
 */
export const gitFeature = {
  sidebarViews: {
    gitSourceControl: {
      title: 'Source Control',
      icon: GitBranch,
      side: 'left',
      view: lazy(() => import('./SourceControlView')),
    },
  },
  items: [{ slot: 'statusBarLeft', View: LateBranchSwitcher }],
  commands: [
    {
      name: 'show-source-control',
      label: 'Show Source Control',
      description: 'Look at changes, stage and commit them, and see the history',
      icon: GitBranch,
      action: showSourceControl,
    },
    {
      name: 'toggleCheckoutBranch',
      label: 'Checkout Branch',
      shortcut: 'ToggleCheckoutBranch',
      keyWorksIn: ['editor', 'terminal'],
      action: branchPicker.toggle,
    },
  ],
  whenIdle: branchPicker.preload,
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
