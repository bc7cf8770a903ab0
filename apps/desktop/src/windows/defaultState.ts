import { randomUUID } from 'node:crypto';
import type { ProjectState, SidebarState, SidebarTabType, WindowAppState } from '@pelmor/contract';
import { createDefaultLayout } from './layout';

const sidebar = (...types: SidebarTabType[]): SidebarState => {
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
const isObject = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

export function isValidAppState(value: unknown): value is WindowAppState {
  const state = value as Loose & Partial<WindowAppState>;
  return (
    isObject(state) &&
    Array.isArray(state.sidebars?.left?.tabs) &&
    Array.isArray(state.sidebars?.right?.tabs) &&
    Boolean(state.unsaved?.layout) &&
    isObject(state.directories)
  );
}

/** What a damaged state still holds: its projects, which one was open, and the tabs of no project. */
export function mergeIntoDefaultState(damaged: unknown, state = createDefaultAppState()): WindowAppState {
  if (!isObject(damaged)) return state;
  const found = isObject(damaged.directories) ? Object.entries(damaged.directories) : [];
  const directories = Object.fromEntries(
    found.filter(([, project]) => isObject(project) && isObject(project.layout)),
  ) as Record<string, ProjectState>;
  const activeDirectory =
    typeof damaged.activeDirectory === 'string' && damaged.activeDirectory
      ? damaged.activeDirectory
      : state.activeDirectory;
  if (activeDirectory) directories[activeDirectory] ??= { layout: createDefaultLayout() };
  const unsaved = damaged.unsaved as Partial<WindowAppState['unsaved']> | undefined;
  return {
    ...state,
    directories,
    activeDirectory,
    unsaved: unsaved?.layout
      ? { layout: unsaved.layout, activeEnv: unsaved.activeEnv ?? null }
      : state.unsaved,
  };
}

/** Brings the sidebars of an older state up to date. */
export function repairSidebars({ sidebars: { left, right } }: WindowAppState): void {
  const has = (side: SidebarState, type: SidebarTabType) => side.tabs.some((tab) => tab.type === type);
  if (!has(left, 'gitSourceControl')) left.tabs.splice(1, 0, { id: randomUUID(), type: 'gitSourceControl' });
  if (!has(right, 'history')) right.tabs.push({ id: randomUUID(), type: 'history' });
  right.tabs = right.tabs.filter(({ type }) => !['globalHistory', 'blockOverview'].includes(type));
  if (!has(left, 'globalHistory')) left.tabs.push({ id: randomUUID(), type: 'globalHistory' });
  if (!right.tabs.some(({ id }) => id === right.activeTabId)) right.activeTabId = right.tabs[0]?.id ?? null;
}
