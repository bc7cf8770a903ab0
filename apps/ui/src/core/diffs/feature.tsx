/*
 * Plugs diffs into the app as one feature object: two tab types, a status bar button, a command,
 * the cache entries to refresh on git events, and two start-up hooks. The button and the command
 * share one overlay, which the first opens and the second toggles. The dialog and both tab screens
 * come through dynamic imports, so this module can load without their code.
 */
import { preloadable } from '@pelmor/sdk/ui';
import { GitCompare, GitMerge } from 'lucide-react';
import { cacheKeys } from '../cache/cacheKeys';
import { onTextForgotten } from '../drafts/openTexts';
import { lateOverlay } from '../elements/lateOverlay';
import type { Feature } from '../feature/Feature';
import { StatusButton } from '../layout/StatusButton';
import type { TabScreenProps } from '../tabs/tabTypes';
import { conflictDrafts, forgetConflict } from './conflict/conflictTexts';

const compareBranches = lateOverlay(() => import('./CompareBranchesDialog'));
const diffTab = preloadable<TabScreenProps>(() => import('./tab/DiffTab'));
const conflictTab = preloadable<TabScreenProps>(() => import('./conflict/ConflictTab'));

const CompareButton = () => (
  <StatusButton
    tip="Compare branches"
    shortcut="ToggleCompareBranches"
    icon={<GitCompare size={13} />}
    label="Compare"
    aria-haspopup="dialog"
    onClick={compareBranches.open}
  />
);

/**
 * A changed working tree leaves the files at a ref as they were, so that event refreshes just the
 * blobs keyed by null and the working file.
 */
export const diffsFeature = {
  tabTypes: {
    diff: { title: 'Changes', icon: GitCompare, screen: diffTab },
    conflict: { title: 'Conflict', icon: GitMerge, screen: conflictTab, drafts: conflictDrafts },
  },
  items: [{ slot: 'statusBarLeft', order: 10, View: CompareButton }],
  commands: [
    {
      name: 'toggleCompareBranches',
      label: 'Compare Branches',
      shortcut: 'ToggleCompareBranches',
      keyWorksIn: ['editor', 'terminal'],
      action: compareBranches.toggle,
    },
  ],
  coreEvents: {
    'git:changed': {
      settle: 100,
      refreshes: [
        cacheKeys.gitDiff(),
        cacheKeys.gitFileAtRef(),
        cacheKeys.gitFileBlob(),
        cacheKeys.gitWorkingFile(),
      ],
    },
    'git:workingTreeChanged': {
      refreshes: [cacheKeys.gitFileBlob(null), cacheKeys.gitWorkingFile()],
      relayed: 'atOnce',
    },
  },
  start: () => onTextForgotten(forgetConflict),
  // Fetches the three lazy modules ahead of their first use.
  whenIdle: () => Promise.all([compareBranches.preload(), diffTab.preload(), conflictTab.preload()]),
} satisfies Feature;
