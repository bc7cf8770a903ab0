import type { ArgsOf, Events } from '@pelmor/contract';
import type { QueryKey } from '@tanstack/react-query';
import { cacheKeys } from '../cache/cacheKeys';
import { withSlashes } from '../file-system/paths';
import { useFileRenameStore } from '../project/useFileRenameStore';
import { tabContentKeysOf } from '../tabs/panelTabs';

export type CoreEventName = keyof Events & string;
export type CoreEventPayload<Name extends CoreEventName> = ArgsOf<Events[Name]>[0];

/** What the page does about an event of the core, in this order. */
export interface Reaction<Name extends CoreEventName> {
  /** Once, before anything is read again. */
  before?: 'dropGitQueries';
  /** Milliseconds after the last event of a burst until `refreshes` are read again. */
  settle?: number;
  refreshes?: QueryKey[] | ((payload: CoreEventPayload<Name>) => QueryKey[]);
  /** Passed on to `useCoreEvent`: at once, or every event of the burst once it has settled. */
  relayed?: 'atOnce' | 'whenSettled';
}

const environmentKeys = [cacheKeys.environmentKeys(), cacheKeys.fileEnvironment()];
const deletion: Reaction<'file:delete'> & Reaction<'directory:delete'> = {
  settle: 400,
  refreshes: [cacheKeys.panelTabs(), cacheKeys.linkedBlock(), cacheKeys.env()],
  relayed: 'atOnce',
};
const relayed = { relayed: 'atOnce' } as const;

/** A tree that is read again would take away the name being typed into it. */
const fileTree = () => (useFileRenameStore.getState().isRenaming ? [] : [cacheKeys.fileTree()]);

/** Every event that the page as a whole reacts to. A component hears a relayed one through `useCoreEvent`. */
export const coreEvents: { [Name in CoreEventName]?: Reaction<Name> } = {
  'state:ready': {
    refreshes: [cacheKeys.appState(), cacheKeys.extensions(), cacheKeys.sidebarTabs(), cacheKeys.projects()],
  },
  'window:changed': {
    refreshes: [
      cacheKeys.environments(),
      cacheKeys.env(),
      ...environmentKeys,
      cacheKeys.variableKeys(),
      cacheKeys.variableData(),
    ],
  },
  'settings:changed': relayed,
  'folder:opened': {
    before: 'dropGitQueries',
    refreshes: [
      cacheKeys.projects(),
      cacheKeys.appState(),
      cacheKeys.panelTabs(),
      cacheKeys.tabContent(),
      cacheKeys.fileTree(),
      cacheKeys.sidebarTabs(),
      cacheKeys.env(),
      cacheKeys.extensions(),
    ],
    relayed: 'atOnce',
  },
  'directory:close-project': {
    before: 'dropGitQueries',
    refreshes: [
      cacheKeys.appState(),
      cacheKeys.projects(),
      cacheKeys.panelTabs(),
      cacheKeys.tabContent(),
      cacheKeys.fileTree(),
    ],
    relayed: 'atOnce',
  },

  'file:newTab': { refreshes: [cacheKeys.panelTabs()], relayed: 'atOnce' },
  'file:new': { settle: 100, refreshes: [cacheKeys.env()], relayed: 'whenSettled' },
  'file:duplicate': { refreshes: [cacheKeys.environments(), cacheKeys.env()], relayed: 'atOnce' },
  'file:rename': {
    refreshes: [cacheKeys.panelTabs(), cacheKeys.tabContent(), cacheKeys.appState(), cacheKeys.env()],
    relayed: 'atOnce',
  },
  'file:create': relayed,
  'file:create-pelm': relayed,
  'file:create-inherited-config': relayed,
  'directory:create': relayed,
  'file:delete-start': relayed,
  'file:delete': deletion,
  'directory:delete': deletion,
  'file:delete-complete': relayed,
  'file:bulk-delete-complete': relayed,
  'files:tree:changed': {
    settle: 400,
    refreshes: () => [...fileTree(), cacheKeys.env(), ...environmentKeys],
  },
  'file:changed': {
    refreshes: ({ path }) => [
      ...(withSlashes(path).endsWith('/.env') ? environmentKeys : []),
      ...tabContentKeysOf(path),
    ],
    relayed: 'atOnce',
  },
  'document:changed': {
    refreshes: ({ path, project }) => [linkedBlocksOf(path, project)],
    relayed: 'atOnce',
  },
  'env:changed': {
    refreshes: [cacheKeys.env(), cacheKeys.environments(), ...environmentKeys],
    relayed: 'atOnce',
  },

  'git:changed': {
    settle: 400,
    refreshes: () => [...fileTree(), cacheKeys.gitBranches(), cacheKeys.gitStatus(), cacheKeys.gitLog()],
    relayed: 'whenSettled',
  },
  'git:clone:progress': relayed,

  'file-menu-command': relayed,
  'menu:open-settings': relayed,
  'menu:check-updates': relayed,
  'menu:toggle-explorer': relayed,
  'menu:toggle-terminal': relayed,
  'menu:find': relayed,
  'menu:clear-recent': relayed,
  'menu:show-about': relayed,
  'menu:open-welcome': relayed,
  'menu:show-getting-started': relayed,
  'menu:show-tips': relayed,
  'menu:open-changelog': relayed,
  'menu:open-logs': relayed,
};

/** Links name their document by its path in the project, with a "/" before it. */
function linkedBlocksOf(path: string, project: string): QueryKey {
  const [document, root] = [withSlashes(path), withSlashes(project).replace(/\/$/, '')];
  return cacheKeys.linkedBlock(document.startsWith(`${root}/`) ? document.slice(root.length) : document);
}
