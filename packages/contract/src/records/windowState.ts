import type { ExtensionRecord } from './extension';

export const PANEL_TAB_TYPES = [
  'welcome',
  'changelog',
  'guide',
  'projectSetup',
  'logs',
  'document',
  'terminal',
  'settings',
  'extensionDetails',
  'custom',
  'diff',
  'conflict',
  'environmentEditor',
] as const;
export type PanelTabType = (typeof PANEL_TAB_TYPES)[number];

export interface PanelTab {
  id: string;
  type: PanelTabType;
  title: string;
  /** A document's absolute path, null while it has none; an extension's id for its details. */
  source: string | null;
  directory?: string | null;
  meta?: { extensionId?: string; customTabKey?: string; shell?: string; [key: string]: unknown };
  /** A preview, which the panel's next pending tab replaces. */
  pending?: boolean;
}

/** The core keeps copies of what was typed into these tabs, which outlive a crash. */
export const hasDraftCopies = ({ type }: PanelTab): boolean => type === 'document' || type === 'conflict';

export interface LayoutPanel {
  id: string;
  type: 'panel';
  tabs: PanelTab[];
  activeTabId: string | null;
}

export interface LayoutGroup {
  id: string;
  type: 'group';
  children: PanelLayout[];
}

export type PanelLayout = LayoutGroup | LayoutPanel;

export interface ProjectState {
  layout: PanelLayout;
  activeEnv?: string | null;
  /** Absent means the profile "default". */
  activeProfile?: string;
  /** It had no public file when it was chosen. */
  isPrivateProfile?: boolean;
  /** Absent means the project's own folder. */
  selectedGitRepo?: string;
  hidden?: boolean;
}

export type SidebarId = 'left' | 'right';
export const SIDEBAR_TAB_TYPES = [
  'fileExplorer',
  'gitSourceControl',
  'extensionBrowser',
  'globalHistory',
  'responsePanel',
  'history',
  'custom',
] as const;
export type SidebarTabType = (typeof SIDEBAR_TAB_TYPES)[number];

export interface SidebarTab {
  id: string;
  type: SidebarTabType;
  meta?: { extensionId?: string; customTabKey?: string; [key: string]: unknown };
}

export interface SidebarState {
  activeTabId: string | null;
  tabs: SidebarTab[];
}

export interface WindowAppState {
  id: string | null;
  activeDirectory: string | null;
  onboarding: boolean;
  showOnboarding: boolean;
  directories: Record<string, ProjectState>;
  unsaved: { layout: PanelLayout; activeEnv: string | null };
  sidebars: Record<SidebarId, SidebarState>;
  extensions: ExtensionRecord[];
}

/** The draft of a tab that closes once its page has saved it. */
export interface ClosingDraft {
  tab: PanelTab;
  text: string;
  /** As for `files:write`. */
  loadedHash?: string;
}

/** The answer of a page that was asked to save its unsaved tabs. */
export interface UnsavedSaveAck {
  cancelled: boolean;
  failed: string[];
}
