import type { ArgsOf, Events } from '@pelmor/contract';
import type { QueryKey } from '@tanstack/react-query';
import { tabContentKeysOf } from '../cache/cachedTabs';
import { cacheKeys } from '../cache/cacheKeys';
import { removeGitQueries } from '../cache/refresh';
import { withSlashes } from '../helpers/paths';
import { setShownProject } from '../project/useAppState';

export type CoreEventName = keyof Events & string;
export type CoreEventPayload<Name extends CoreEventName> = ArgsOf<Events[Name]>[0];

/** What the page does about an event of the core, in this order. */
export interface Reaction<Name extends CoreEventName> {
  /** Once, before anything is read again. */
  before?: (payload: CoreEventPayload<Name>) => void;
  /** Debounce: milliseconds after the last event of a burst until `refreshes` are read again. */
  settle?: number;
  refreshes?: QueryKey[] | ((payload: CoreEventPayload<Name>) => QueryKey[]);
  /** Passed on to `useCoreEvent`: at once, or every event of the burst once it has settled. */
  relayed?: 'atOnce' | 'whenSettled';
}

export type Reactions = { [Name in CoreEventName]?: Reaction<Name> };

const environmentKeys = [cacheKeys.environmentKeys(), cacheKeys.fileEnvironment()];
const deletion: Reaction<'file:delete'> & Reaction<'directory:delete'> = {
  settle: 400,
  refreshes: [cacheKeys.panelTabs(), cacheKeys.linkedBlock(), cacheKeys.fileExists(), cacheKeys.env()],
  relayed: 'atOnce',
};
const relayed = { relayed: 'atOnce' } as const;

/** The frame's own reactions; features hand in theirs. A component hears a relayed event through `useCoreEvent`. */
export const coreEvents: Reactions = {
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
    before: ({ path }) => {
      setShownProject(path);
      removeGitQueries();
    },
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
    before: () => removeGitQueries(),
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
  'file:new': {
    settle: 100,
    refreshes: [cacheKeys.env(), cacheKeys.linkedBlock(), cacheKeys.fileExists()],
    relayed: 'whenSettled',
  },
  'file:duplicate': { refreshes: [cacheKeys.environments(), cacheKeys.env()], relayed: 'atOnce' },
  'file:rename': {
    refreshes: [cacheKeys.panelTabs(), cacheKeys.tabContent(), cacheKeys.appState(), cacheKeys.env()],
    relayed: 'atOnce',
  },
  'file:delete': deletion,
  'directory:delete': deletion,
  'files:tree:changed': {
    settle: 400,
    refreshes: [cacheKeys.env(), ...environmentKeys],
  },
  'file:changed': {
    refreshes: ({ path }) => [
      ...(withSlashes(path).endsWith('/.env') ? environmentKeys : []),
      ...tabContentKeysOf(path),
    ],
    relayed: 'atOnce',
  },
  'document:changed': {
    settle: 50,
    refreshes: [cacheKeys.linkedBlock()],
    relayed: 'atOnce',
  },
  'env:changed': {
    refreshes: [cacheKeys.env(), cacheKeys.environments(), ...environmentKeys],
    relayed: 'atOnce',
  },

  'file-menu-command': relayed,
  'menu:new-file': relayed,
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
  'menu:open-documentation': relayed,
  'menu:open-logs': relayed,
};
