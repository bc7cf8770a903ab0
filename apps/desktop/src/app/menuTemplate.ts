/*
 * Describes the application menu as plain data, with the recent projects as its only input. Items
 * act in three ways: a `role` is left to the shell, `push` sends a channel to the page last in
 * use, and the rest call functions of the main process. Small helpers build the items, and
 * `menuTemplate` arranges them for macOS or for the other platforms. When no window is left,
 * `push` does nothing.
 */
import { productLinks, type ShortcutName } from '@pelmor/contract';
import type { MenuItem, ShellWindow } from '@pelmor/shell';
import { acceleratorOf } from '@pelmor/shell/accelerators';
import { showCliInstructions } from '../cli/showCliInstructions';
import { openFolderInWindow } from '../project/openFolder';
import { shell } from '../shell';
import { createNewDocumentTab } from '../tabs/createNewDocumentTab';
import { reloadPage } from '../windows/reloadPage';
import { windowManager } from '../windows/windowManager';
import { zoomIn, zoomOut } from '../windows/zoom';
import { openFileInWindow } from './openFile';

/**
 * This one object stands at many places in the menu, so it must not be changed in place.
 */
const separator: MenuItem = { type: 'separator' };

/** Tells the page that the user was last in; its event bridge acts on it. */
export const push = (channel: string, payload: unknown = {}): void =>
  windowManager.lastFocused()?.page.send(channel, payload);

/**
 * The label depends on the platform, so keys are looked up by name instead of being written out;
 * literal keys below belong to items for macOS.
 */
const keyOf = (name: ShortcutName): string => acceleratorOf(name, shell.app.platform === 'darwin');

/** Shows a key that the window or the page handles itself. */
const shown = (label: string, key: ShortcutName, action: MenuItem['action']): MenuItem => ({
  label,
  accelerator: keyOf(key),
  displayOnly: true,
  action,
});

/**
 * With a key the item only displays it, because the page reacts to the key press itself; the
 * action is for choosing the item.
 */
const pushing = (label: string, channel: string, key?: ShortcutName): MenuItem =>
  key ? shown(label, key, () => push(channel)) : { label, action: () => push(channel) };

/**
 * Wraps an action that needs a window: the item does nothing when none is focused. The result is
 * dropped, so a promise from `act` isn't awaited.
 */
const inFocused = (act: (window: ShellWindow) => unknown) => (focused: ShellWindow | null) => {
  if (focused) void act(focused);
};

const link = (label: string, address: string): MenuItem => ({
  label,
  action: () => void shell.system.openExternal(address),
});

/**
 * Reads the platform at each call and returns a new template, which doesn't change along with the
 * recent list.
 */
export function menuTemplate(recent: MenuItem[]): MenuItem[] {
  const isMac = shell.app.platform === 'darwin';
  // Both helpers return a list to be spread, so on the wrong platform an item vanishes together
  // with the separators passed with it.
  const onMac = (...items: MenuItem[]) => (isMac ? items : []);
  const elsewhere = (...items: MenuItem[]) => (isMac ? [] : items);

  // This menu is shown on macOS only. Elsewhere its Settings and Exit entries are in File, and
  // About and the update check are in Help, so a change here usually needs its twin there.
  const application: MenuItem = {
    label: 'Pelmor',
    submenu: [
      pushing('About Pelmor', 'menu:show-about'),
      separator,
      pushing('Check for Updates...', 'menu:check-updates'),
      separator,
      pushing('Settings...', 'menu:open-settings', 'OpenSettings'),
      separator,
      { label: 'Services', role: 'services' },
      separator,
      { label: 'Hide Pelmor', role: 'hide', accelerator: 'Cmd+H' },
      { label: 'Hide Others', role: 'hideOthers', accelerator: 'Option+Cmd+H' },
      { label: 'Show All', role: 'unhide' },
      separator,
      shown('Quit Pelmor', 'Exit', () => shell.app.quit()),
    ],
  };

  const file: MenuItem = {
    label: 'File',
    submenu: [
      shown('New Window', 'NewWindow', () => void windowManager.createWindow()),
      shown('New File', 'NewFile', () => void createNewDocumentTab()),
      separator,
      { label: 'Open File', action: inFocused(openFileInWindow) },
      shown('Open Folder...', 'OpenFolder', inFocused(openFolderInWindow)),
      { label: 'Open Recent', submenu: recent },
      separator,
      shown('Save', 'Save', () => push('file-menu-command', { command: 'save-file' })),
      separator,
      pushing('Close Project', 'directory:close-project'),
      {
        label: 'Close and Forget Window',
        tooltip: "Close this window and don't reopen it the next time Pelmor starts",
        // Unlike the items built with `inFocused`, this one falls back to the active window's id
        // when no window is focused.
        action: (focused) =>
          void windowManager.closeWindowAndDeleteState(
            focused ? windowManager.idOf(focused) : windowManager.getActiveWindowId(),
          ),
      },
      ...elsewhere(separator, pushing('Settings...', 'menu:open-settings', 'OpenSettings'), separator, {
        label: 'Exit',
        role: 'quit',
        accelerator: keyOf('Exit'),
      }),
    ],
  };

  // The editing commands are roles, but Select All calls the page last in use, and its key is only
  // displayed.
  const edit: MenuItem = {
    label: 'Edit',
    submenu: [
      { label: 'Undo', role: 'undo', accelerator: keyOf('Undo') },
      { label: 'Redo', role: 'redo', accelerator: keyOf('Redo') },
      separator,
      { label: 'Cut', role: 'cut', accelerator: keyOf('Cut') },
      { label: 'Copy', role: 'copy', accelerator: keyOf('Copy') },
      { label: 'Paste', role: 'paste', accelerator: keyOf('Paste') },
      ...onMac({
        label: 'Paste and Match Style',
        role: 'pasteAndMatchStyle',
        accelerator: 'Option+Shift+Cmd+V',
      }),
      separator,
      shown('Select All', 'SelectAll', () => windowManager.lastFocused()?.page.selectAll()),
      separator,
      pushing('Find', 'menu:find', 'Find'),
    ],
  };

  // Reload shows no key, while Force Reload does and also bypasses the cache. Zooming in and out
  // runs our own functions; only the return to actual size is a role.
  const view: MenuItem = {
    label: 'View',
    submenu: [
      pushing('Toggle File Explorer', 'menu:toggle-explorer', 'ToggleExplorer'),
      pushing('Toggle Terminal', 'menu:toggle-terminal', 'ToggleTerminal'),
      separator,
      { label: 'Reload', action: inFocused((window) => reloadPage(window)) },
      shown(
        'Force Reload',
        'ForceReload',
        inFocused((window) => reloadPage(window, { ignoreCache: true })),
      ),
      separator,
      { label: 'Actual Size', role: 'resetZoom', accelerator: keyOf('ActualSize') },
      shown('Zoom In', 'ZoomIn', inFocused(zoomIn)),
      shown('Zoom Out', 'ZoomOut', inFocused(zoomOut)),
      separator,
      {
        label: 'Toggle Full Screen',
        role: 'toggleFullScreen',
        accelerator: keyOf('ToggleFullScreen'),
      },
      separator,
      shown(
        'Toggle Developer Tools',
        'ToggleDeveloperTools',
        inFocused(({ page }) => page.toggleDevTools()),
      ),
    ],
  };

  const window: MenuItem = {
    label: 'Window',
    submenu: [
      { label: 'Minimize', role: 'minimize', accelerator: 'Cmd+M' },
      { label: 'Zoom', role: 'zoom' },
      separator,
      { label: 'Bring All to Front', role: 'front' },
    ],
  };

  // Most entries push a channel to the page; the links open outside the app.
  const help: MenuItem = {
    label: 'Help',
    submenu: [
      pushing('Start', 'menu:open-welcome'),
      pushing('Getting Started Checklist', 'menu:show-getting-started'),
      pushing('Show Next Tip', 'menu:show-tips'),
      pushing('Changelog', 'menu:open-changelog'),
      separator,
      pushing('Documentation', 'menu:open-documentation'),
      link('Report an Issue', productLinks.issues),
      separator,
      { label: 'Install CLI Command...', action: (window) => void showCliInstructions(window) },
      separator,
      link('Visit Pelmor Website', productLinks.website),
      ...elsewhere(
        separator,
        pushing('Check for Updates...', 'menu:check-updates'),
        separator,
        pushing('About Pelmor', 'menu:show-about'),
      ),
    ],
  };

  // The application and Window menus are built on every platform, but `onMac` leaves them out
  // elsewhere, where File comes first and Help follows View.
  return [...onMac(application), file, edit, view, ...onMac(window), help];
}
