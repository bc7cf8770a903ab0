/*
 * Describes the file explorer to the app as plain data: a toggle command, a view for the left
 * sidebar and a table of core events. The two change events name the file tree's cache key to
 * refresh, and none while a rename is under way. The entries for creating and deleting name no
 * key; the handlers that `followCore` registers answer them.
 */
import { Files } from 'lucide-react';
import { cacheKeys } from '../cache/cacheKeys';
import type { Feature } from '../feature/Feature';
import { FileExplorer } from './FileExplorer';
import { followCore } from './followCore';
import { toggleExplorer } from './toggleExplorer';
import { useFileRenameStore } from './useFileRenameStore';

/** A tree that is read again would take away the name being typed into it. */
const fileTree = () => (useFileRenameStore.getState().isRenaming ? [] : [cacheKeys.fileTree()]);
const relayed = { relayed: 'atOnce' } as const;

/**
 * `satisfies` checks the shape against `Feature` while the literal types of the names stay known.
 */
export const explorerFeature = {
  commands: [
    {
      name: 'toggleExplorer',
      icon: Files,
      label: 'Toggle File Explorer',
      shortcut: 'ToggleExplorer',
      action: toggleExplorer,
    },
  ],
  sidebarViews: { fileExplorer: { title: 'File Explorer', icon: Files, side: 'left', view: FileExplorer } },
  coreEvents: {
    'files:tree:changed': { settle: 400, refreshes: fileTree },
    'git:changed': { settle: 400, refreshes: fileTree },
    'file:create': relayed,
    'file:create-pelm': relayed,
    'file:create-inherited-config': relayed,
    'directory:create': relayed,
    'file:delete-start': relayed,
    'file:delete-complete': relayed,
    'file:bulk-delete-complete': relayed,
  },
  start: followCore,
} satisfies Feature;
