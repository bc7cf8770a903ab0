/*
 * Keeps in one store what plugins contribute to the window, together with the state of their
 * loading, their errors and the updates of core plugins. The contributions start as the empty
 * lists of `noContributions` and grow through the add and register methods, which put a new list
 * in place of the old one. `initialize` marks a load as finished, and that change is what
 * `whenPluginsLoaded` waits for. Menus don't take their items straight from the state:
 * `getContextMenuItems` picks those that apply and wraps their actions, so that a failure ends in
 * a toast.
 */
import type { CoreUpdateInfo, SidebarId } from '@pelmor/contract';
import type {
  ContextMenuItem,
  EditorAction,
  HelpCommand,
  PluginCommand,
  PluginPanel,
  PluginSettingsSection,
  PluginSidebarTab,
  ResponsePanelSection,
  StatusBarItem,
  TopBarItem,
} from '@pelmor/sdk/ui';
import { toast } from 'sonner';
import { create } from 'zustand';
import { askPlugin } from './askPlugin';

export type { ContextMenuItem, EditorAction };

/** Stands for the plugin in an error of the loader as a whole. */
export const PLUGIN_SYSTEM = '__plugin_system__';

export interface PluginError {
  extensionId: string;
  error: string;
  kind?: 'permission' | 'load';
}

export type PluginSettingsRegistration = PluginSettingsSection & { pluginId: string };

/**
 * Only plain lists belong here, because `appendTo` accepts every key of this type and spreads its
 * value. Sidebar tabs and panels are grouped by place, so they stand in `Contributions` instead.
 */
export interface ContributionLists {
  editorActions: EditorAction[];
  statusBarItems: StatusBarItem[];
  topBarItems: TopBarItem[];
  helpCommands: HelpCommand[];
  pluginCommands: PluginCommand[];
  contextMenuItems: ContextMenuItem[];
  settingsPageSections: PluginSettingsRegistration[];
  responsePanelSections: ResponsePanelSection[];
}

interface Contributions extends ContributionLists {
  sidebar: Record<SidebarId, PluginSidebarTab[]>;
  panels: Record<string, PluginPanel[]>;
}

/** What plugins add to the window. Every list is replaced on a change, never changed in place. */
export interface PluginStoreState extends Contributions {
  /** False again while plugins are reloaded. */
  isInitialized: boolean;
  /**
   * Stays true through a reload, as no method here resets it; this tells a reload from the first
   * load.
   */
  hasEverInitialized: boolean;
  pluginErrors: PluginError[];
  coreUpdateInfo: Record<string, CoreUpdateInfo>;
  installingCorePlugins: Record<string, true>;
  initialize(): void;
  addPluginError(extensionId: string, error: string, kind?: PluginError['kind']): void;
  clearPluginErrors(): void;
  setCoreUpdateInfo(updates: CoreUpdateInfo[]): void;
  setInstallingPlugin(id: string, isInstalling: boolean): void;
  addSidebarTab(sidebarId: SidebarId, tab: PluginSidebarTab): void;
  registerPanel(panelId: string, panel: PluginPanel): void;
  /** The first action of an id stays. */
  addEditorAction(action: EditorAction): void;
  addStatusBarItem(item: StatusBarItem): void;
  addTopBarItem(item: TopBarItem): void;
  addHelpCommand(command: HelpCommand): void;
  addPluginCommand(command: PluginCommand): void;
  addContextMenuItem(item: ContextMenuItem): void;
  addSettingsSection(section: PluginSettingsRegistration): void;
  /** The last section of an id stays. */
  addResponsePanelSection(section: ResponsePanelSection): void;
}

/**
 * A function, so that each caller gets fresh objects. Both sidebars must be present, since
 * `addSidebarTab` spreads the list it finds without a fallback.
 */
export const noContributions = (): Contributions => ({
  sidebar: { left: [], right: [] },
  panels: { main: [], bottom: [] },
  editorActions: [],
  statusBarItems: [],
  topBarItems: [],
  helpCommands: [],
  pluginCommands: [],
  contextMenuItems: [],
  settingsPageSections: [],
  responsePanelSections: [],
});

export const usePluginStore = create<PluginStoreState>()((set, get) => {
  // Makes the adder for one list. The list is read when an item is added, not when the adder is
  // made, so several additions in a row all survive. Duplicates are kept.
  const appendTo =
    <List extends keyof ContributionLists>(list: List) =>
    (item: ContributionLists[List][number]) =>
      set({ [list]: [...get()[list], item] });
  return {
    ...noContributions(),
    isInitialized: false,
    hasEverInitialized: false,
    pluginErrors: [],
    coreUpdateInfo: {},
    installingCorePlugins: {},
    initialize: () => set({ isInitialized: true, hasEverInitialized: true }),
    addPluginError: (extensionId, error, kind) =>
      set({ pluginErrors: [...get().pluginErrors, { extensionId, error, kind }] }),
    clearPluginErrors: () => set({ pluginErrors: [] }),
    // Replaces the whole record: a plugin that `updates` doesn't name loses its entry, and of two
    // updates for one plugin the later wins.
    setCoreUpdateInfo: (updates) =>
      set({ coreUpdateInfo: Object.fromEntries(updates.map((update) => [update.pluginId, update])) }),
    setInstallingPlugin(id, isInstalling) {
      // Being installed is shown by the key's presence, so the end of an install removes the key
      // rather than storing false: `{ a: true, b: true }` becomes `{ b: true }` for `a`.
      const { [id]: _, ...others } = get().installingCorePlugins;
      set({ installingCorePlugins: isInstalling ? { ...others, [id]: true } : others });
    },
    addSidebarTab(sidebarId, tab) {
      // The type doesn't bind a plugin at run time. Without this check, another id would fail on
      // spreading undefined, with a message that doesn't name the sidebar.
      if (sidebarId !== 'left' && sidebarId !== 'right')
        throw new Error(`There is no sidebar "${sidebarId}". Use "left" or "right".`);
      set(({ sidebar }) => ({ sidebar: { ...sidebar, [sidebarId]: [...sidebar[sidebarId], tab] } }));
    },
    // Unlike a sidebar, a panel id that isn't known yet starts a list of its own.
    registerPanel: (panelId, panel) =>
      set(({ panels }) => ({ panels: { ...panels, [panelId]: [...(panels[panelId] ?? []), panel] } })),
    addEditorAction(action) {
      if (!get().editorActions.some(({ id }) => id === action.id)) appendTo('editorActions')(action);
    },
    addStatusBarItem: appendTo('statusBarItems'),
    addTopBarItem: appendTo('topBarItems'),
    addHelpCommand: appendTo('helpCommands'),
    addPluginCommand: appendTo('pluginCommands'),
    addContextMenuItem: appendTo('contextMenuItems'),
    addSettingsSection: appendTo('settingsPageSections'),
    // The new section goes to the end, even when it replaces an earlier one: `[a, b]` and another
    // `a` give `[b, a]`.
    addResponsePanelSection: (section) =>
      set({
        responsePanelSections: [
          ...get().responsePanelSections.filter(({ id }) => id !== section.id),
          section,
        ],
      }),
  };
});

/** The plugins' items for a menu, in the order they were registered. An action that fails says so. */
export function getContextMenuItems(
  surface: ContextMenuItem['surface'],
  context: unknown,
): ContextMenuItem[] {
  // The surface is compared first, so conditions of other surfaces' items don't run. An item
  // without `when`, or whose `when` gives undefined or null, is offered.
  const isOffered = (item: ContextMenuItem) =>
    item.surface === surface &&
    askPlugin(`The condition of "${item.label}"`, () => item.when?.(context) ?? true);
  return usePluginStore
    .getState()
    .contextMenuItems.filter(isOffered)
    .map((item) => ({
      ...item,
      // The await catches a rejected promise as well as a direct throw. The wrapper belongs to a
      // copy, so the item in the store keeps its own action.
      async action(target) {
        try {
          await item.action(target);
        } catch (failure) {
          // A plugin may throw something other than an Error; a thrown string has no `message` and
          // is shown itself.
          toast.error(`"${item.label}" failed`, {
            description: String((failure as Error)?.message ?? failure),
          });
        }
      },
    }));
}

/** Resolves once no load of the plugins is under way, and one has been. */
export const whenPluginsLoaded = (): Promise<void> =>
  new Promise((resolve) => {
    // Has to be asked first, as a subscription reports only later changes and would wait for the
    // next load.
    if (usePluginStore.getState().isInitialized) return resolve();
    // Runs at every change of the store, hence the check, and ends itself at the first match. If
    // no load finishes, the promise stays pending.
    const stop = usePluginStore.subscribe(({ isInitialized }) => {
      if (!isInitialized) return;
      stop();
      resolve();
    });
  });
