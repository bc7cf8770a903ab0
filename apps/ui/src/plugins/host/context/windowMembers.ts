/*
 * Builds the window part of a plugin's context: panels, tabs, commands, menus, bar items, toasts,
 * events, settings and theme. Registrations go through the scope, which lets them be taken back
 * when the plugin ends. Several of them check or normalize the item first and log and skip an
 * unusable one, whereas a missing permission is raised by `scope.require`. Panels, sidebar tabs
 * and top bar icons get their component wrapped with the plugin's id, so that a render error can
 * be traced to the plugin.
 */
import { shorten } from '@pelmor/engine';
import type { PluginPanel, WindowMembers } from '@pelmor/sdk/ui';
import { toast } from 'sonner';
import { bridge } from '../../../core/bridge';
import { cacheKeys } from '../../../core/cache/cacheKeys';
import { refresh } from '../../../core/cache/refresh';
import { draftOf } from '../../../core/drafts/openTexts';
import { Tip } from '../../../core/elements/Tip';
import { rememberPlace } from '../../../core/focus/rememberPlace';
import { nextTask } from '../../../core/helpers/nextTask';
import { extensionLogger } from '../../../core/log/Logger';
import { getResponsePanelPosition, setResponsePanelOpen } from '../../../core/panels/responsePanelPosition';
import { usePanelStore } from '../../../core/panels/usePanelStore';
import { activateSidebarTab, fetchSidebarTabs } from '../../../core/sidebar/useSidebarTabs';
import { keepingShownTab } from '../../../core/tabs/panelTabs';
import { themeClassTokens } from '../../../core/theme/themeClassTokens';
import { subscribePluginEvent } from '../../pluginEvents';
import { pluginHelpers } from '../../pluginHelpers';
import { usePluginStore } from '../../usePluginStore';
import { setToolCapabilityProvider } from '../toolCapabilityRegistry';
import { addContribution, withoutItem } from './addContribution';
import { normalizeHelpCommand, normalizePluginCommand } from './normalizeCommands';
import type { PluginScope } from './PluginScope';
import { isPluginComponent, ownedComponent, resolvePluginIcon } from './pluginComponents';

/**
 * Tested at run time because the kind becomes a property name of `toast`; any other value, such as
 * `loading`, shows a plain toast.
 */
const TOAST_KINDS = ['success', 'error', 'warning', 'info'];

/**
 * These are getters, not snapshots: `store()` reads the state of that moment, which the list
 * lengths used as command indexes depend on.
 */
const store = usePluginStore.getState;
const panels = usePanelStore.getState;

export function windowMembers(scope: PluginScope): WindowMembers {
  const { id } = scope;
  // Makes a new object on each call, so a caller wraps once and gives that same result to the
  // store and to `withoutItem`. A panel without a component keeps it undefined.
  const owned = <Panel extends PluginPanel>(panel: Panel): Panel => ({
    ...panel,
    component: panel.component && ownedComponent(id, panel.component),
  });
  const refuse = (what: string) => console.error(`[Plugin Context] ${what} from ${id}`);

  function registerPanel(panelId: string, given: PluginPanel): void {
    const panel = owned(given);
    scope.register(`the panel "${panel.id}"`, () => {
      store().registerPanel(panelId, panel);
      // Works on the state at the time of removal, so panels that others have added since then are
      // kept.
      return () =>
        usePluginStore.setState(({ panels }) => ({
          panels: { ...panels, [panelId]: withoutItem(panels[panelId] ?? [], panel) },
        }));
    });
  }

  return {
    exposeHelpers(helpers) {
      scope.register('helpers', () => {
        pluginHelpers[id] = helpers;
        return () => delete pluginHelpers[id];
      });
    },
    registerSidebarTab(side, given) {
      const tab = owned(given);
      scope.register(`the sidebar tab "${tab.id}"`, () => {
        store().addSidebarTab(side, tab);
        // The component goes into the local store at once, while the bridge gets only id and
        // title. Nothing waits for its answer here; the tab list is refreshed when it arrives.
        void bridge.sidebar
          .registerSidebarTab(side, { extensionId: id, id: tab.id, title: tab.title ?? tab.id })
          .then(() => refresh(cacheKeys.sidebarTabs(side)));
        return () =>
          usePluginStore.setState(({ sidebar }) => ({
            sidebar: { ...sidebar, [side]: withoutItem(sidebar[side], tab) },
          }));
      });
    },
    registerPanel,
    async addTab(panelId, tab) {
      // Registered before the tab is added, so the component is already in the store when the tab
      // can first be shown. Without a component, only the tab is added.
      if (tab.component) registerPanel(panelId, { id: tab.id, title: tab.title, component: tab.component });
      const adding = bridge.tab.add(panelId, { extensionId: id, id: tab.id, title: tab.title });
      // The request is already under way, yet `rememberPlace()` still runs before its answer can
      // be handled, since nothing is awaited in between. An `await` on the line above would lose
      // that order.
      const added = await keepingShownTab(panelId, rememberPlace(), adding);
      // The panel is taken from the answer, not from the argument, so the refresh hits the list
      // that the tab really joined.
      await refresh(cacheKeys.panelTabs(added.panelId));
    },
    registerEditorAction(action) {
      if (!isPluginComponent(action.component)) refuse(`Invalid component for editor action ${action.id}`);
      else addContribution(scope, 'editorActions', store().addEditorAction, action);
    },
    registerStatusBarItem(item) {
      // The id is tested first because the messages of the later checks quote it.
      if (!item.id) refuse('Missing id for status bar item');
      else if (typeof item.onClick !== 'function') refuse(`Invalid onClick for status bar item ${item.id}`);
      else if (!item.icon) refuse(`Missing icon for status bar item ${item.id}`);
      else addContribution(scope, 'statusBarItems', store().addStatusBarItem, item);
    },
    registerTopBarItem(item) {
      // Accepts a component, an element or an icon name and makes a component of each, which is
      // what `ownedComponent` needs.
      const icon = resolvePluginIcon(item.icon);
      if (!icon) refuse(`Missing icon for title bar item ${item.id}`);
      else
        addContribution(scope, 'topBarItems', store().addTopBarItem, {
          ...item,
          icon: ownedComponent(id, icon),
        });
    },
    registerHelpCommand(given) {
      // The current length stands in for a missing id: with four help commands in the store, one
      // without an id from `notes` becomes `notes:4`.
      const command = normalizeHelpCommand(given, id, store().helpCommands.length);
      if (command) addContribution(scope, 'helpCommands', store().addHelpCommand, command);
      else
        extensionLogger.warn(
          `Plugin "${id}" registered help command "${given?.id}" without a label or component; skipping`,
        );
    },
    registerCommand(given) {
      // Asked before normalizing, so a plugin without the permission gets that error even when its
      // command is unusable.
      scope.require('commandPalette');
      const command = normalizePluginCommand(given, id, store().pluginCommands.length);
      if (command) addContribution(scope, 'pluginCommands', store().addPluginCommand, command);
      else
        extensionLogger.warn(
          `Plugin "${id}" registered command "${given?.id}" without a label or action; skipping`,
        );
    },
    registerContextMenu(item) {
      scope.require('contextMenus');
      addContribution(scope, 'contextMenuItems', store().addContextMenuItem, item);
    },
    registerToolCapabilityProvider(provider) {
      scope.register('a tool capability provider', () => setToolCapabilityProvider(provider));
    },
    tab: {
      // Without an active tab the plugin gets an empty object, so reading a field gives undefined
      // instead of throwing.
      getActiveTab: async () => (await bridge.tab.getActiveTab()) ?? {},
      async getText({ tabId, source, content }) {
        scope.require('filesystem');
        // A draft wins over the file, and the file over `content`. An empty draft wins too, since
        // `??` passes over null and undefined only.
        const text = draftOf(tabId) ?? (source ? await bridge.files.read(source) : content);
        if (typeof text !== 'string') throw new Error('The file is no longer there.');
        return text;
      },
    },
    helpers: {
      nextTask,
      from<Helpers>(pluginId: string) {
        // Looked up at the time of the call, so the result is undefined until the other plugin has
        // exposed its helpers; callers must handle that.
        if (!pluginHelpers[pluginId]) extensionLogger.warn(`No helpers found for plugin: ${pluginId}`);
        return pluginHelpers[pluginId] as Helpers | undefined;
      },
    },
    ui: {
      openRightPanel: panels().openRightPanel,
      closeRightPanel: panels().closeRightPanel,
      toggleRightPanel: () =>
        panels().rightPanelOpen ? panels().closeRightPanel() : panels().openRightPanel(),
      openBottomPanel: panels().openBottomPanel,
      closeBottomPanel: panels().closeBottomPanel,
      setBottomActiveView: panels().setBottomActiveView,
      expandBottomPanel: panels().bottomPanelRef.expand,
      openRightSidebarTab,
      getResponsePanelPosition,
      showToast(message, kind) {
        const show = kind && TOAST_KINDS.includes(kind) ? toast[kind] : toast;
        show(shorten(message), { duration: 4000, closeButton: true });
      },
      registerSettings(section) {
        scope.require('settings');
        // `pluginId` follows the spread, so a value of that name inside `section` cannot replace
        // the real id.
        addContribution(scope, 'settingsPageSections', store().addSettingsSection, {
          ...section,
          pluginId: id,
        });
      },
      components: { Tip },
    },
    events: {
      on(name, handler) {
        scope.require('events');
        return scope.register(`a handler of "${name}"`, () => subscribePluginEvent(name, handler));
      },
    },
    settings: pluginSettings(scope),
    theme: themeClassTokens,
  };
}

async function openRightSidebarTab(key: string, fallsBack = false): Promise<void> {
  const { tabs } = await fetchSidebarTabs('right');
  // A tab with the matching custom key comes first. The response panel is tried only with
  // `fallsBack`; without a match, nothing opens.
  const tab =
    tabs.find(({ meta }) => meta?.customTabKey === key) ??
    tabs.find(({ type }) => fallsBack && type === 'responsePanel');
  if (!tab) return;
  setResponsePanelOpen(true);
  await activateSidebarTab({ sidebarId: 'right', tabId: tab.id });
}

function pluginSettings(scope: PluginScope): WindowMembers['settings'] {
  // Checks the permission at each use, not when the context is built, so a plugin without it can
  // still be created. In the async members a refusal becomes a rejected promise.
  const permitted = () => {
    scope.require('settings');
    return bridge.pluginSettings;
  };
  return {
    get: async (key) => permitted().get(scope.id, key),
    set: async (key, value) => permitted().set(scope.id, key, value),
    delete: async (key) => permitted().delete(scope.id, key),
    onChange: (callback) =>
      scope.register('a listener to its settings', () =>
        permitted().onChanged((pluginId, key, value) => {
          // The bridge reports changes for other plugins as well; this keeps their keys and values
          // from the callback.
          if (pluginId === scope.id) callback(key, value);
        }),
      ),
  };
}
