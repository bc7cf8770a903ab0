import type { PanelTab, SidebarId, TabContent } from '@pelmor/contract';
import type { ComponentType, ReactElement, ReactNode } from 'react';
import type {
  ContextMenuItem,
  EditorAction,
  IconComponent,
  PluginPanel,
  PluginSettingsSection,
  PluginSidebarTab,
  StatusBarItem,
  TopBarItem,
} from './contributions';
import type { PluginEvents } from './pluginEvents';

/** The label is the first of the three that is given. */
interface Labelled {
  id?: string;
  label?: string;
  name?: string;
  title?: string;
  description?: string;
}

export interface HelpCommandInput extends Labelled {
  component: ComponentType;
}

export interface CommandInput extends Labelled {
  /** A component, an element, or a name of the icon set. */
  icon?: IconComponent | ReactElement | string;
  /** Only shown beside the label: pressing it does nothing. */
  shortcut?: string;
  when?(): unknown;
  action?(): unknown;
  /** Another name for `action`. */
  callback?(): unknown;
}

export type ToastKind = 'success' | 'error' | 'warning' | 'info';

/** The members of the context that add to the window and act on it. */
export interface WindowMembers {
  /** Offers an object to the other plugins, which read it with `helpers.from`. */
  exposeHelpers(helpers: Record<string, unknown>): void;
  /** Adds a tab to a sidebar. */
  registerSidebarTab(sidebarId: SidebarId, tab: PluginSidebarTab): void;
  /** Says what the plugin's tab of that id shows in the panel "main" or "bottom", also after a restart. */
  registerPanel(panelId: string, panel: PluginPanel): void;
  /** Opens the plugin's tab of that id, and registers its `component` when one is given. */
  addTab(panelId: string, tab: { id: string; title: string; component?: ComponentType }): Promise<void>;
  /** Adds a control to the header of documents. */
  registerEditorAction(action: EditorAction): void;
  /** Adds a button to the status bar. */
  registerStatusBarItem(item: StatusBarItem): void;
  /** Adds a button to the title bar. */
  registerTopBarItem(item: TopBarItem): void;
  /** Adds a page of help to the command palette. */
  registerHelpCommand(command: HelpCommandInput): void;
  /** Adds a command to the command palette, which stays open when it runs. Permission `commandPalette`. */
  registerCommand(command: CommandInput): void;
  /** Adds an item to the menu of files, blocks or tabs. Permission `contextMenus`. */
  registerContextMenu(item: ContextMenuItem): void;
  /** Fills the one slot that plugins read through "@/core/tools/toolCapabilityRegistry" of the module map. */
  registerToolCapabilityProvider(provider: unknown): void;
  tab: {
    /** The active tab of the main panel, or an empty object. */
    getActiveTab(): Promise<Partial<PanelTab>>;
    /** A document's draft, else its whole text; `content` may be only the first piece of a large file. Permission `filesystem`. */
    getText(tab: TabContent): Promise<string>;
  };
  helpers: {
    /** Lets the page draw and take keys between two pieces of long work, also in a hidden window. */
    nextTask(): Promise<void>;
    /** What another plugin exposed, if it is loaded. */
    from<Helpers = Record<string, unknown>>(pluginId: string): Helpers | undefined;
  };
  ui: {
    /** Opens the right sidebar. */
    openRightPanel(): void;
    /** Closes the right sidebar. */
    closeRightPanel(): void;
    /** Opens the right sidebar when it is closed, and closes it otherwise. */
    toggleRightPanel(): void;
    /** Opens the bottom panel. */
    openBottomPanel(): void;
    /** Closes the bottom panel. */
    closeBottomPanel(): void;
    /** Chooses what the bottom panel shows while the response panel sits there. */
    setBottomActiveView(view: 'sidebar' | 'terminal'): void;
    /** Expands the bottom panel when it is collapsed. */
    expandBottomPanel(): void;
    /** Shows the plugin's tab of that id in the right sidebar; without one, the response panel if that is asked for. */
    openRightSidebarTab(key: string, fallsBackToResponsePanel?: boolean): Promise<void>;
    /** Where the user has put the response panel. */
    getResponsePanelPosition(): 'right' | 'bottom';
    /** Shows a message for four seconds. */
    showToast(message: string, kind?: ToastKind): void;
    /** Adds a section to the settings screen. Permission `settings`. */
    registerSettings(section: PluginSettingsSection): void;
    components: {
      /** A tooltip for the one element inside it. */
      Tip: ComponentType<{ label: ReactNode; children: ReactElement; side?: 'top' | 'bottom' }>;
    };
  };
  events: {
    /** Calls the handler at every such event, until the returned function is called. Permission `events`. */
    on<Name extends keyof PluginEvents>(
      name: Name,
      handler: (payload: PluginEvents[Name]) => void,
    ): () => void;
  };
  /** The plugin's own settings, as JSON values. Permission `settings`. */
  settings: {
    /** The stored value, or undefined. */
    get(key: string): Promise<unknown>;
    /** Stores a value. */
    set(key: string, value: unknown): Promise<void>;
    /** Removes a value. */
    delete(key: string): Promise<void>;
    /** Calls back at every change in any window, until the returned function is called. */
    onChange(callback: (key: string, value: unknown) => void): () => void;
  };
  /** Class names for the theme's colours by group, such as `theme.text.muted`. */
  theme: Record<string, Record<string, string>>;
}
