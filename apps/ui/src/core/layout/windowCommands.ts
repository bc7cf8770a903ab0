import type { PanelTabType } from '@pelmor/contract';
import { bridge } from '../bridge';
import { cachedActiveTab } from '../cache/cachedTabs';
import type { Command } from '../commands/command';
import { isMac } from '../helpers/isMac';
import { toggleLeftPanel } from '../panels/leftPanel';
import { productLinks } from '../productLinks';
import { cachedProject } from '../project/useAppState';
import { useFindReplaceStore } from '../search/useFindReplaceStore';
import { useSettingsStore } from '../settings/settingsStore';
import { showTab } from '../tabs/panelTabs';
import { saveActiveTab } from '../tabs/saveActiveTab';
import { tabTypes } from '../tabs/tabTypes';
import { toggleBottomPanel, toggleResponsePanel } from './panelActions';
import { useAboutStore } from './useAboutStore';

const showOnce = (type: PanelTabType) => showTab(type, tabTypes[type].title);

function canSave(): boolean {
  const tab = cachedActiveTab('main');
  return tab !== null && tabTypes[tab.type].drafts !== undefined;
}

/** Each editor opens its own find bar, so the one with the focus gets the key; without one, the document that shows. */
function openFindBar(): void {
  const key = { key: 'f', code: 'KeyF', metaKey: isMac, ctrlKey: !isMac, bubbles: true, cancelable: true };
  const isUnheard = (document.activeElement ?? document.body).dispatchEvent(
    new KeyboardEvent('keydown', key),
  );
  const { callbacks, requestOpenSearchPanel } = useFindReplaceStore.getState();
  if (isUnheard && callbacks) requestOpenSearchPanel();
}

export const checkForUpdates = () =>
  bridge.checkForUpdates(useSettingsStore.getState().settings?.updates?.channel ?? 'stable');

const link = (name: string, label: string, address: string): Command => ({
  name,
  label,
  action: () => bridge.openExternal(address),
});

/** What concerns the window as a whole. The core binds most of these keys, so that they work everywhere. */
export const windowCommands: Command[] = [
  { name: 'newFile', label: 'New File', shownKey: 'Ctrl+N', action: () => bridge.menuNewFile() },
  { name: 'openFolder', label: 'Open Folder...', shownKey: 'Ctrl+O', action: () => bridge.menuOpenFolder() },
  {
    name: 'save',
    label: 'Save',
    shownKey: 'Ctrl+S',
    condition: canSave,
    action: saveActiveTab,
  },
  {
    name: 'closeProject',
    label: 'Close Project',
    condition: () => cachedProject() !== null,
    action: () => bridge.menuCloseProject(),
  },
  {
    name: 'closeAndForgetWindow',
    label: 'Close and Forget Window',
    action: () => bridge.mainwindow.closeAndDeleteState(),
  },
  {
    name: 'openSettings',
    label: 'Settings...',
    shownKey: 'Ctrl+,',
    action: () => showOnce('settings'),
  },
  { name: 'exit', label: 'Exit', shownKey: 'Alt+F4', action: () => bridge.menuQuit() },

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
    shownKey: 'Ctrl+J',
    shortcut: 'ToggleTerminal',
    action: toggleBottomPanel,
  },
  {
    name: 'toggleResponsePanel',
    label: 'Toggle Response Panel',
    shortcut: 'ToggleResponsePanel',
    action: toggleResponsePanel,
  },
  { name: 'reload', label: 'Reload', shownKey: 'Ctrl+R', action: () => bridge.menuReload() },
  {
    name: 'forceReload',
    label: 'Force Reload',
    shownKey: 'Ctrl+Shift+R',
    action: () => bridge.menuForceReload(),
  },
  { name: 'actualSize', label: 'Actual Size', shownKey: 'Ctrl+0', action: () => bridge.menuResetZoom() },
  { name: 'zoomIn', label: 'Zoom In', shownKey: 'Ctrl++', action: () => bridge.menuZoomIn() },
  { name: 'zoomOut', label: 'Zoom Out', shownKey: 'Ctrl+-', action: () => bridge.menuZoomOut() },
  {
    name: 'toggleFullScreen',
    label: 'Toggle Full Screen',
    shownKey: 'F11',
    action: () => bridge.menuToggleFullScreen(),
  },
  {
    name: 'toggleDeveloperTools',
    label: 'Toggle Developer Tools',
    shownKey: 'F12',
    action: () => bridge.menuToggleDevTools(),
  },

  { name: 'showStart', label: 'Start', action: () => showOnce('welcome') },
  { name: 'showChangelog', label: 'Changelog', action: () => showOnce('changelog') },
  {
    name: 'showSystemLogs',
    label: 'System Logs',
    condition: () => useSettingsStore.getState().settings?.developer?.system_log === true,
    action: () => showOnce('logs'),
  },
  { name: 'find', label: 'Find', action: openFindBar },
  link('documentation', 'Documentation', productLinks.documentation),
  link('reportIssue', 'Report an Issue', productLinks.issues),
  link('visitWebsite', 'Visit Pelmor Website', productLinks.website),
  {
    name: 'checkForUpdates',
    label: 'Check for Updates...',
    action: checkForUpdates,
  },
  { name: 'about', label: 'About', action: () => useAboutStore.getState().setIsOpen(true) },
];
