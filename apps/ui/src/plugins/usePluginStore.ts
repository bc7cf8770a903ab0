import type { SidebarId } from '@pelmor/contract';
import type { ComponentType } from 'react';
import { create } from 'zustand';

export interface PluginPanel {
  id: string;
  title?: string;
  /** Shown in place of `component` when both are given. */
  content?: ComponentType;
  component?: ComponentType;
}
export type PluginSidebarTab = PluginPanel & { icon?: string };

export interface EditorAction {
  id: string;
  predicate?: (tab: unknown) => boolean;
  component: ComponentType<{ tab: unknown }>;
}

export interface StatusBarItem {
  id: string;
  /** A name of the icon set, or a component. */
  icon: string | ComponentType<{ size?: number }>;
  label?: string;
  tooltip?: string;
  onClick: () => void;
  position?: string;
}

export interface TopBarItem {
  id: string;
  icon: ComponentType<{ size?: number }>;
  tooltip?: string;
  onClick: () => void;
  position?: 'left' | 'right';
}

export interface HelpCommand {
  id: string;
  label: string;
  description?: string;
  component: ComponentType;
}

export interface PluginCommand {
  id: string;
  label: string;
  description?: string;
  icon?: ComponentType<{ size?: number }>;
  shortcut?: string;
  when?: () => boolean;
  action: () => unknown;
}

export interface ContextMenuItem {
  id: string;
  surface: 'file' | 'block' | 'tab';
  label: string;
  icon?: ComponentType<{ size?: number }>;
  when?: (context: unknown) => boolean;
  action: (context: unknown) => unknown;
}

/** What plugins add to the window. Every list is replaced on a change, never changed in place. */
interface PluginStore {
  /** False again while plugins are loaded anew. */
  isInitialized: boolean;
  hasEverInitialized: boolean;
  initialize: () => void;
  sidebar: Record<SidebarId, PluginSidebarTab[]>;
  panels: Record<string, PluginPanel[]>;
  editorActions: EditorAction[];
  statusBarItems: StatusBarItem[];
  topBarItems: TopBarItem[];
  helpCommands: HelpCommand[];
  pluginCommands: PluginCommand[];
  contextMenuItems: ContextMenuItem[];
}

export const usePluginStore = create<PluginStore>()((set) => ({
  // No plugin is loaded by this version, so nothing has to be waited for.
  isInitialized: true,
  hasEverInitialized: true,
  initialize: () => set({ isInitialized: true, hasEverInitialized: true }),
  sidebar: { left: [], right: [] },
  panels: { main: [], bottom: [] },
  editorActions: [],
  statusBarItems: [],
  topBarItems: [],
  helpCommands: [],
  pluginCommands: [],
  contextMenuItems: [],
}));

/** The plugins' items for a menu, in the order they were registered. */
export function getContextMenuItems(
  surface: ContextMenuItem['surface'],
  context: unknown,
): ContextMenuItem[] {
  return usePluginStore.getState().contextMenuItems.filter((item) => {
    if (item.surface !== surface) return false;
    try {
      return item.when?.(context) ?? true;
    } catch (failure) {
      console.error(`[Plugins] The condition of "${item.label}" failed:`, failure);
      return false;
    }
  });
}
