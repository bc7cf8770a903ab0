/*
 * Builds a fresh window state, or turns whatever was stored into one that the rest can rely on.
 * `toAppState` first checks the rough form, salvages what it can into a default state if that
 * fails, and then cleans each layout and sidebar. A stored state that passes the check is changed
 * in place, so a caller that wants to compare must serialise it beforehand. `repairSidebars`
 * expects both sidebars to have tab arrays and therefore runs after `toAppState`.
 */
import { randomUUID } from 'node:crypto';
import {
  isRecord,
  PANEL_TAB_TYPES,
  type PanelLayout,
  type PanelTab,
  type ProjectState,
  SIDEBAR_TAB_TYPES,
  type SidebarState,
  type SidebarTabType,
  type WindowAppState,
} from '@pelmor/contract';
import { createDefaultLayout, panelsOf } from './layout';

const sidebar = (...types: SidebarTabType[]): SidebarState => {
  // Ids are new at each call, so two default states share none. The first tab starts active;
  // without types, none does.
  const tabs = types.map((type) => ({ id: randomUUID(), type }));
  return { tabs, activeTabId: tabs[0]?.id ?? null };
};

export const createDefaultAppState = (): WindowAppState => ({
  id: null,
  activeDirectory: null,
  onboarding: true,
  showOnboarding: false,
  directories: {},
  unsaved: { layout: createDefaultLayout(), activeEnv: null },
  sidebars: {
    left: sidebar('fileExplorer', 'gitSourceControl', 'extensionBrowser', 'globalHistory'),
    right: sidebar('responsePanel', 'history'),
  },
  extensions: [],
});

type Loose = Record<string, unknown> | null | undefined;

export function isValidAppState(value: unknown): value is WindowAppState {
  const state = value as Loose & Partial<WindowAppState>;
  // Looks at the containers only. Single tabs, panels and project entries can still be damaged
  // here, and `toAppState` deals with those.
  return (
    isRecord(state) &&
    Array.isArray(state.sidebars?.left?.tabs) &&
    Array.isArray(state.sidebars?.right?.tabs) &&
    Boolean(state.unsaved?.layout) &&
    isRecord(state.directories)
  );
}

/** What a damaged state still holds: its projects, which one was open, and the tabs of no project. */
function mergeIntoDefaultState(damaged: unknown, state = createDefaultAppState()): WindowAppState {
  if (!isRecord(damaged)) return state;
  const found = isRecord(damaged.directories) ? Object.entries(damaged.directories) : [];
  // A project whose entry or layout is no record is dropped, so that one bad entry doesn't cost
  // the others.
  const directories = Object.fromEntries(
    found.filter(([, project]) => isRecord(project) && isRecord(project.layout)),
  ) as Record<string, ProjectState>;
  const activeDirectory =
    typeof damaged.activeDirectory === 'string' && damaged.activeDirectory
      ? damaged.activeDirectory
      : state.activeDirectory;
  // The open project may have just been dropped, or never had an entry; it stays open with empty
  // panels.
  if (activeDirectory) directories[activeDirectory] ??= { layout: createDefaultLayout() };
  const unsaved = damaged.unsaved as Partial<WindowAppState['unsaved']> | undefined;
  // Sidebars, extensions and the onboarding fields come from the default state, even if the
  // damaged one had them.
  return {
    ...state,
    directories,
    activeDirectory,
    unsaved: unsaved?.layout
      ? { layout: unsaved.layout, activeEnv: unsaved.activeEnv ?? null }
      : state.unsaved,
  };
}

const isTab = (value: unknown): value is PanelTab =>
  isRecord(value) &&
  PANEL_TAB_TYPES.some((type) => type === value.type) &&
  ['id', 'title'].every((key) => typeof value[key] === 'string') &&
  (typeof value.source === 'string' || !value.source);

/** Leaves out what is no tab, a tab of a type that this version can't show, and a tab that came twice. */
function usableTabs(tabs: unknown): PanelTab[] {
  const found = Array.isArray(tabs) ? tabs.filter(isTab) : [];
  // A Map keeps the place of the first tab with an id but the content of the last: a, b, a gives
  // the second a, then b.
  return [...new Map(found.map((tab) => [tab.id, tab])).values()];
}

/** The panels that every window has, each with the tabs that can still be used. */
function usableLayout(damaged: unknown): PanelLayout {
  // The default tree decides which panels exist. Stored ones are matched by id, so a missing panel
  // comes back empty and an unknown one is left out with its tabs.
  const layout = createDefaultLayout();
  for (const panel of panelsOf(layout)) {
    const found = panelsOf(damaged as PanelLayout).find(({ id }) => id === panel.id);
    panel.tabs = usableTabs(found?.tabs);
    // The active tab may have been filtered out above; then the first one left takes over, or null
    // in an empty panel.
    const active = panel.tabs.find(({ id }) => id === found?.activeTabId) ?? panel.tabs[0];
    panel.activeTabId = active?.id ?? null;
  }
  return layout;
}

/** A state as it was saved, with fresh parts in place of damaged ones: all that reads it relies on its form. */
export function toAppState(stored: unknown): WindowAppState {
  const state = isValidAppState(stored) ? stored : mergeIntoDefaultState(stored);
  const { activeDirectory, directories, unsaved, sidebars, extensions } = state;
  // An empty string passes through unchanged and, like null, means that no project is open.
  if (typeof activeDirectory !== 'string') state.activeDirectory = null;
  else if (activeDirectory && !isRecord(directories[activeDirectory])) {
    // Comes before the loop, which would otherwise delete a damaged entry of the open project.
    directories[activeDirectory] = { layout: createDefaultLayout() };
  }
  for (const [path, project] of Object.entries(directories)) {
    if (isRecord(project)) project.layout = usableLayout(project.layout);
    else delete directories[path];
  }
  unsaved.layout = usableLayout(unsaved.layout);
  for (const sidebar of [sidebars.left, sidebars.right]) {
    // Entries that are no record, or have a type unknown here, go first, so the check of the
    // active id sees only tabs that stay.
    sidebar.tabs = sidebar.tabs.filter((tab) => isRecord(tab) && SIDEBAR_TAB_TYPES.includes(tab.type));
    if (!sidebar.tabs.some(({ id }) => id === sidebar.activeTabId))
      sidebar.activeTabId = sidebar.tabs[0]?.id ?? null;
  }
  state.extensions = Array.isArray(extensions) ? extensions : [];
  return state;
}

/** Brings the sidebars of an older state up to date. */
export function repairSidebars({ sidebars: { left, right } }: WindowAppState): void {
  const has = (side: SidebarState, type: SidebarTabType) => side.tabs.some((tab) => tab.type === type);
  // Goes in second place, or first if the sidebar is empty.
  if (!has(left, 'gitSourceControl')) left.tabs.splice(1, 0, { id: randomUUID(), type: 'gitSourceControl' });
  if (!has(right, 'history')) right.tabs.push({ id: randomUUID(), type: 'history' });
  // `globalHistory` belongs on the left: it is taken off the right here, and added on the left
  // below unless already there.
  right.tabs = right.tabs.filter(({ type }) => type !== 'globalHistory');
  if (!has(left, 'globalHistory')) left.tabs.push({ id: randomUUID(), type: 'globalHistory' });
  // The tab taken off may have been the active one. The left side only gains tabs, so its active
  // id needs no such check.
  if (!right.tabs.some(({ id }) => id === right.activeTabId)) right.activeTabId = right.tabs[0]?.id ?? null;
}
