/*
 * Finds and changes tabs in the tree of groups and panels that a window state holds for each
 * project, and once more for no project. Lookups flatten the tree with `panelsOf` and then search
 * by panel id; an unknown panel gives null, false or no change, not an error. Changes are made in
 * place on the state's own objects, and saving them is up to the caller. The functions that take a
 * whole state choose which layouts to look at.
 */
import {
  hasDraftCopies,
  type LayoutPanel,
  type PanelLayout,
  type PanelTab,
  type SidebarId,
  type SidebarState,
  type SidebarTab,
  type WindowAppState,
} from '@pelmor/contract';

const panel = (id: string): LayoutPanel => ({ id, type: 'panel', tabs: [], activeTabId: null });

/**
 * `usableLayout` rebuilds every stored layout on this tree, so a panel added here also turns up in
 * older states, and one renamed here loses its stored tabs.
 */
export const createDefaultLayout = (): PanelLayout => ({
  id: 'group',
  type: 'group',
  children: [panel('main'), panel('bottom')],
});

/** Every panel of a layout, depth first. */
export function panelsOf(layout: PanelLayout | null | undefined): LayoutPanel[] {
  if (!layout) return [];
  // A group without children counts as empty. Children are visited in order, so `main` comes
  // before `bottom`.
  return layout.type === 'panel' ? [layout] : (layout.children ?? []).flatMap(panelsOf);
}

const findPanel = (layout: PanelLayout | null | undefined, panelId: string) =>
  panelsOf(layout).find(({ id }) => id === panelId);

export const findPanelTabs = (layout: PanelLayout | null | undefined, panelId: string): PanelTab[] | null =>
  findPanel(layout, panelId)?.tabs ?? null;

export const findPanelActiveTabId = (
  layout: PanelLayout | null | undefined,
  panelId: string,
): string | null => findPanel(layout, panelId)?.activeTabId ?? null;

export const findTabById = (
  layout: PanelLayout | null | undefined,
  panelId: string,
  tabId: string,
): PanelTab | null => findPanelTabs(layout, panelId)?.find(({ id }) => id === tabId) ?? null;

/** One path has a diff in every commit and repository, and a conflict besides. */
const gitViewOf = ({ type, meta }: PanelTab): string =>
  type === 'diff' || type === 'conflict'
    ? JSON.stringify([type, meta?.repoPath, meta?.baseBranch, meta?.compareBranch, meta?.basePath])
    : '';

/** The tab that already stands for the given one. */
export function findTabInPanel(layout: PanelLayout, panelId: string, tab: PanelTab): PanelTab | null {
  // An extension's details are matched by extension, other tabs by source and git view. Tabs
  // without a source never match, so two untitled ones stay apart; a document and a diff of `a.ts`
  // differ too, as only the diff has a git view.
  const isSame =
    tab.type === 'extensionDetails' && tab.meta?.extensionId
      ? ({ type, meta }: PanelTab) => type === tab.type && meta?.extensionId === tab.meta?.extensionId
      : (open: PanelTab) =>
          Boolean(tab.source) && open.source === tab.source && gitViewOf(open) === gitViewOf(tab);
  return findPanelTabs(layout, panelId)?.find(isSame) ?? null;
}

export const findCustomTabInPanel = (layout: PanelLayout, panelId: string, key: string): PanelTab | null =>
  findPanelTabs(layout, panelId)?.find(({ type, meta }) => type === 'custom' && meta?.customTabKey === key) ??
  null;

/**
 * Neither looks for a duplicate nor activates the tab; `findTabInPanel` and `activateTabInLayout`
 * do that.
 */
export function addTabToPanel(layout: PanelLayout, panelId: string, tab: PanelTab): boolean {
  const found = findPanel(layout, panelId);
  found?.tabs.push(tab);
  return Boolean(found);
}

export function activateTabInLayout(layout: PanelLayout, panelId: string, tabId: string): boolean {
  const found = findPanel(layout, panelId);
  // An id that the panel lacks is refused, so the active id can't be set to a missing tab.
  if (!found?.tabs.some(({ id }) => id === tabId)) return false;
  found.activeTabId = tabId;
  return true;
}

function removeAt(found: LayoutPanel, index: number): boolean {
  // The guard matters: `splice(-1, 1)` would remove the last tab when none was found.
  const [removed] = index < 0 ? [] : found.tabs.splice(index, 1);
  if (removed && found.activeTabId === removed.id) {
    // After the splice, `index` already holds the next tab. Of a, b, c, removing an active b
    // activates c, and removing an active c activates b; a lone tab leaves null.
    found.activeTabId = (found.tabs[index] ?? found.tabs[index - 1])?.id ?? null;
  }
  return Boolean(removed);
}

/** The neighbour of an active tab takes its place: the next one, else the one before. */
export function removeTabFromPanel(layout: PanelLayout, panelId: string, tabId: string): boolean {
  const found = findPanel(layout, panelId);
  return found
    ? removeAt(
        found,
        found.tabs.findIndex(({ id }) => id === tabId),
      )
    : false;
}

/**
 * Removes at most one tab: the first pending one whose id isn't `staying`. With null, no tab is
 * spared.
 */
export function removePendingTab(
  layout: PanelLayout,
  panelId: string,
  staying: string | null = null,
): boolean {
  const found = findPanel(layout, panelId);
  return found
    ? removeAt(
        found,
        found.tabs.findIndex(({ id, pending }) => pending && id !== staying),
      )
    : false;
}

export function reorderTabs(layout: PanelLayout, panelId: string, tabs: PanelTab[]): void {
  const found = findPanel(layout, panelId);
  // The list is taken as given and the active id isn't touched, so the list must still contain the
  // active tab.
  if (found) found.tabs = tabs;
}

type TabList = { tabs: { id: string }[]; activeTabId: string | null };

function keepTabs<Tab extends { id: string }>(list: TabList & { tabs: Tab[] }, keep: (tab: Tab) => boolean) {
  list.tabs = list.tabs.filter(keep);
  // Several tabs can go at once, so the fallback is the first one left, not a neighbour as in
  // `removeAt`.
  if (!list.tabs.some(({ id }) => id === list.activeTabId)) list.activeTabId = list.tabs[0]?.id ?? null;
}

export function removeExtensionTabsFromLayout(layout: PanelLayout, extensionId: string): void {
  for (const found of panelsOf(layout)) {
    // The details page of the extension stays open; only the other tabs that carry its id go.
    keepTabs(found, ({ type, meta }) => type === 'extensionDetails' || meta?.extensionId !== extensionId);
  }
}

export function removeExtensionTabsFromSidebars(
  sidebars: Record<SidebarId, SidebarState>,
  extensionId: string,
): void {
  for (const sidebar of Object.values(sidebars)) {
    keepTabs(sidebar, ({ meta }) => meta?.extensionId !== extensionId);
  }
}

export function visibleSidebarTabs(state: WindowAppState, sidebarId: SidebarId): SidebarTab[] {
  // Custom tabs of a disabled or absent extension are only hidden. They stay in the state and show
  // again once it is enabled.
  const enabled = new Set(state.extensions.filter((extension) => extension.enabled).map(({ id }) => id));
  return state.sidebars[sidebarId].tabs.filter(
    ({ type, meta }) => type !== 'custom' || enabled.has(meta?.extensionId ?? ''),
  );
}

/**
 * No project means the `unsaved` layout. Null comes back only for a project that has no entry in
 * this window.
 */
export const layoutOf = (state: WindowAppState, project: string | null): PanelLayout | null =>
  project ? (state.directories[project]?.layout ?? null) : state.unsaved.layout;

/** The layout that tabs open in: the active project's, or the one for no project. */
export const currentLayout = (state: WindowAppState): PanelLayout | null =>
  layoutOf(state, state.activeDirectory);

/** Those of every project that the window has shown, and the one without a project. */
export const layoutsOf = (state: WindowAppState): PanelLayout[] => [
  state.unsaved.layout,
  ...Object.values(state.directories).map(({ layout }) => layout),
];

/** Looks first in the layout that the window shows, since some tabs have the same id in every project. */
export const layoutHolding = (state: WindowAppState, tabIds: string[]): PanelLayout | undefined =>
  [currentLayout(state), ...layoutsOf(state)].find((layout) =>
    panelsOf(layout).some(({ tabs }) => tabs.some(({ id }) => tabIds.includes(id))),
  ) ?? undefined;

/** In every layout of a window. */
export const tabsWithDrafts = (state: WindowAppState): PanelTab[] =>
  layoutsOf(state)
    .flatMap(panelsOf)
    .flatMap(({ tabs }) => tabs)
    .filter(hasDraftCopies);
