/*
 * Defines the window's commands as a table of names, labels, conditions and actions. Many actions
 * only ask the core over the bridge, while others change a store or open a tab in the page.
 * Conditions and actions read stores and caches when they are called, so one table built at load
 * serves for the window's whole life. The menus and the core's events refer to these entries by
 * `name`, so renaming one means changing it there too.
 */
import type { PanelTabType } from '@pelmor/contract';
import { defaultSettings, productLinks } from '@pelmor/contract';
import {
  BookOpen,
  Bug,
  Download,
  FilePlus,
  FolderOpen,
  FolderX,
  Globe,
  House,
  Info,
  LogOut,
  type LucideIcon,
  Maximize,
  PanelLeft,
  RefreshCw,
  RotateCw,
  Save,
  Scan,
  ScrollText,
  Settings,
  SquareTerminal,
  SquareX,
  Wrench,
  ZoomIn,
  ZoomOut,
} from 'lucide-react';
import { bridge } from '../bridge';
import { cachedActiveTab } from '../cache/cachedTabs';
import type { Command } from '../commands/command';
import { pressOf } from '../commands/keyboardShortcuts';
import { useFindReplaceStore } from '../find-bar/useFindReplaceStore';
import { rememberPlace } from '../focus/rememberPlace';
import { toggleLeftPanel } from '../panels/leftPanel';
import { cachedProject } from '../project/useAppState';
import { useSettingsStore } from '../settings/settingsStore';
import { useSidebarTabsPositionStore } from '../sidebar/useSidebarTabsPositionStore';
import { openNewDocument } from '../tabs/openNewDocument';
import { newTerminalTab, showTab } from '../tabs/panelTabs';
import { saveActiveTab } from '../tabs/saveActiveTab';
import { tabTypes } from '../tabs/tabTypes';
import { openTerminalPanel, toggleResponsePanel, toggleTerminal } from './panelActions';
import { useAboutStore } from './useAboutStore';

/**
 * The title is looked up at the call, not while this module loads. `rememberPlace()` is an
 * argument, so it runs before `showTab` can move the focus.
 */
const showOnce = (type: PanelTabType) => showTab(type, tabTypes[type].title, rememberPlace());

/**
 * Saving needs an active main tab whose type declares `drafts`. With no tab the answer is false,
 * and so it is for a type such as the frame's `custom`, which declares none.
 */
function canSave(): boolean {
  const tab = cachedActiveTab('main');
  return tab !== null && tabTypes[tab.type].drafts !== undefined;
}

/** Each editor opens its own find bar, so the one with the focus gets the key; without one, the document that shows. */
function openFindBar(): void {
  // `bubbles` lets listeners on the elements around the focused one hear the key, and `cancelable`
  // is what allows them to report that they took it.
  const key = new KeyboardEvent('keydown', { ...pressOf('Find'), bubbles: true, cancelable: true });
  // `dispatchEvent` returns false once a listener has called `preventDefault`, so true means that
  // nobody took the key. Listeners run before it returns, which is why the answer can be used at
  // once.
  const isUnheard = (document.activeElement ?? document.body).dispatchEvent(key);
  // Read after the dispatch, so it reflects what the listeners may have changed. Without
  // registered callbacks there is nobody to ask, and nothing opens.
  const { callbacks, requestOpenSearchPanel } = useFindReplaceStore.getState();
  if (isUnheard && callbacks) requestOpenSearchPanel();
}

/**
 * Until the settings have loaded, the channel comes from the defaults, so the check can run early.
 */
export const checkForUpdates = () =>
  bridge.checkForUpdates((useSettingsStore.getState().settings ?? defaultSettings).updates.channel);

/**
 * Builds a command that opens a fixed address, which is taken when the table is built.
 */
const link = (name: string, label: string, icon: LucideIcon, address: string): Command => ({
  name,
  label,
  icon,
  action: () => bridge.openExternal(address),
});

/** What concerns the window as a whole. The core binds most of these keys, so that they work everywhere. */
export const windowCommands: Command[] = [
  {
    name: 'newFile',
    label: 'New File',
    icon: FilePlus,
    shortcut: 'NewFile',
    action: openNewDocument,
  },
  {
    name: 'openFolder',
    label: 'Open Folder...',
    icon: FolderOpen,
    shortcut: 'OpenFolder',
    action: () => bridge.menuOpenFolder(),
  },
  {
    name: 'save',
    label: 'Save',
    icon: Save,
    shortcut: 'Save',
    condition: canSave,
    action: saveActiveTab,
  },
  {
    name: 'closeProject',
    label: 'Close Project',
    icon: FolderX,
    // Asked anew each time, so the entry follows projects as they open and close.
    condition: () => cachedProject() !== null,
    // The page's own clean-up isn't done here: it hangs on the `directory:close-project` event,
    // which `closeProject` answers.
    action: () => bridge.menuCloseProject(),
  },
  {
    name: 'closeAndForgetWindow',
    label: 'Close and Forget Window',
    icon: SquareX,
    action: () => bridge.mainwindow.closeAndDeleteState(),
  },
  {
    name: 'openSettings',
    label: 'Settings...',
    icon: Settings,
    shortcut: 'OpenSettings',
    action: () => showOnce('settings'),
  },
  { name: 'exit', label: 'Exit', icon: LogOut, shortcut: 'Exit', action: () => bridge.menuQuit() },

  {
    name: 'toggleSidebar',
    label: 'Toggle Left Panel',
    shortcut: 'ToggleSidebar',
    keyLeftTo: '.pelmor-document',
    action: toggleLeftPanel,
  },
  {
    name: 'toggleTerminal',
    label: 'Toggle Terminal',
    icon: SquareTerminal,
    shortcut: 'ToggleTerminal',
    action: toggleTerminal,
  },
  {
    name: 'toggleResponsePanel',
    label: 'Toggle Response Panel',
    shortcut: 'ToggleResponsePanel',
    // Elsewhere than on macOS, it redoes there.
    keyLeftTo: 'input, textarea, [contenteditable=true]',
    action: toggleResponsePanel,
  },
  { name: 'reload', label: 'Reload', icon: RotateCw, action: () => bridge.menuReload() },
  {
    name: 'forceReload',
    label: 'Force Reload',
    icon: RefreshCw,
    shortcut: 'ForceReload',
    action: () => bridge.menuForceReload(),
  },
  {
    name: 'actualSize',
    label: 'Actual Size',
    icon: Scan,
    shortcut: 'ActualSize',
    action: () => bridge.menuResetZoom(),
  },
  { name: 'zoomIn', label: 'Zoom In', icon: ZoomIn, shortcut: 'ZoomIn', action: () => bridge.menuZoomIn() },
  {
    name: 'zoomOut',
    label: 'Zoom Out',
    icon: ZoomOut,
    shortcut: 'ZoomOut',
    action: () => bridge.menuZoomOut(),
  },
  {
    name: 'toggleFullScreen',
    label: 'Toggle Full Screen',
    icon: Maximize,
    shortcut: 'ToggleFullScreen',
    action: () => bridge.menuToggleFullScreen(),
  },
  {
    name: 'toggleDeveloperTools',
    label: 'Toggle Developer Tools',
    icon: Wrench,
    shortcut: 'ToggleDeveloperTools',
    action: () => bridge.menuToggleDevTools(),
  },

  { name: 'showStart', label: 'Start', icon: House, action: () => showOnce('welcome') },
  { name: 'showChangelog', label: 'Changelog', icon: ScrollText, action: () => showOnce('changelog') },
  {
    name: 'showSystemLogs',
    label: 'System Logs',
    // Settings that haven't loaded, or that lack the developer part, give undefined, and the
    // comparison turns that into false. The same switch makes `closeLogsWhenOff` close the tab
    // when it goes off.
    condition: () => useSettingsStore.getState().settings?.developer?.system_log === true,
    action: () => showOnce('logs'),
  },
  {
    name: 'open-settings',
    label: 'Open Settings',
    description: 'Open application settings',
    icon: Settings,
    // Does the same as `openSettings`, which is the name that the File menu and the core's event
    // use.
    action: () => showOnce('settings'),
  },
  {
    name: 'new-terminal',
    label: 'New Terminal',
    description: 'Open a new terminal tab',
    icon: SquareTerminal,
    // Unlike `toggleTerminal`, this doesn't close an open panel, and it makes a tab even when
    // there are others. The panel is opened first, and the returned promise lets a caller wait for
    // the tab.
    action: () => {
      openTerminalPanel();
      return newTerminalTab(rememberPlace());
    },
  },
  {
    name: 'toggle-sidebar-tabs-position',
    // A getter, so the label is worked out at each read and names the move that is possible now:
    // with the tabs at the top it offers the side. Copying this object with a spread would fix the
    // label at its value of that moment; spreading the array, as the frame's feature does, keeps
    // the getter.
    get label() {
      return useSidebarTabsPositionStore.getState().position === 'top'
        ? 'Move left panel tabs to the side'
        : 'Move left panel tabs to the top';
    },
    description: 'Show the file explorer, search and Git tabs in a vertical bar, or in a row above the panel',
    icon: PanelLeft,
    action: () => useSidebarTabsPositionStore.getState().togglePosition(),
  },
  { name: 'find', label: 'Find', action: openFindBar },
  {
    name: 'documentation',
    label: 'Documentation',
    icon: BookOpen,
    // Without an address for the documentation, the `guide` tab opens in its place.
    action() {
      if (productLinks.documentation) bridge.openExternal(productLinks.documentation);
      else showOnce('guide');
    },
  },
  link('reportIssue', 'Report an Issue', Bug, productLinks.issues),
  link('visitWebsite', 'Visit Pelmor Website', Globe, productLinks.website),
  {
    name: 'checkForUpdates',
    label: 'Check for Updates...',
    icon: Download,
    action: checkForUpdates,
  },
  { name: 'about', label: 'About', icon: Info, action: () => useAboutStore.getState().setIsOpen(true) },
];
