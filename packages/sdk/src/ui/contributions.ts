// What a page plugin adds to the window around the editor.
import type { TabContent } from '@pelmor/contract';
import type { ComponentType } from 'react';

export type IconComponent = ComponentType<{ size?: number }>;

export interface PluginPanel {
  id: string;
  title?: string;
  /** Shown in place of `component` when both are given. */
  content?: ComponentType;
  component?: ComponentType;
}

/** `icon` is a name of the icon set. */
export type PluginSidebarTab = PluginPanel & { icon?: string };

/** Drawn in the header of the document tabs that `predicate` accepts, or of all. */
export interface EditorAction {
  id: string;
  /** A tab whose content hasn't been read yet has only its `title`. */
  predicate?: (tab: TabContent | { title: string }) => boolean;
  component: ComponentType<{ tab: TabContent }>;
}

export interface StatusBarItem {
  id: string;
  /** A name of the icon set, or a component. */
  icon: string | IconComponent;
  label?: string;
  tooltip?: string;
  onClick: () => void;
  /** "left" or "right"; an item with any other position isn't shown. */
  position?: string;
}

export interface TopBarItem {
  id: string;
  icon: IconComponent;
  tooltip?: string;
  onClick: () => void;
  position?: 'left' | 'right';
}

/** Listed in the command palette as "Help: <label>"; `component` opens in the help dialog. */
export interface HelpCommand {
  id: string;
  label: string;
  description?: string;
  component: ComponentType;
}

/** Listed in the command palette while `when` answers true. */
export interface PluginCommand {
  id: string;
  label: string;
  description?: string;
  icon?: IconComponent;
  /** Only shown beside the label: pressing it does nothing. */
  shortcut?: string;
  when?: () => boolean;
  action: () => unknown;
}

/** The context is the file tree's entry, the block (`node`, `nodeType`, `pos`) or the tab. */
export interface ContextMenuItem {
  id: string;
  surface: 'file' | 'block' | 'tab';
  label: string;
  icon?: IconComponent;
  when?: (context: unknown) => boolean;
  action: (context: unknown) => unknown;
}

export interface PluginSettingsField {
  key: string;
  type: 'toggle' | 'text' | 'number' | 'select';
  label: string;
  description?: string;
  defaultValue?: unknown;
  placeholder?: string;
  min?: number;
  max?: number;
  step?: number;
  options?: { value: string; label: string }[];
}

/** A section of the settings screen, whose values the plugin reads through `settings`. */
export interface PluginSettingsSection {
  id: string;
  title: string;
  icon?: IconComponent;
  fields: PluginSettingsField[];
}

/** A part of the response panel, shown for the tabs that it has results for. */
export interface ResponsePanelSection {
  id: string;
  label: string;
  component: ComponentType<{ tabId: string; embedded?: boolean }>;
  hasResults(tabId: string): boolean;
  /** The panel asks `hasResults` again whenever the listener is called. Returns what ends the subscription. */
  subscribe(listener: () => void): () => void;
}
