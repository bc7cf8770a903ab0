import type { ShortcutName } from '@pelmor/contract';
import type { KeyPushes, ShellWindow } from '@pelmor/shell';
import { acceleratorOf, matchesAccelerator } from '@pelmor/shell/accelerators';
import { getFocusedTreeItem } from '../file-system/focusedTreeItem';
import { openFolderInWindow } from '../project/openFolder';
import { shell } from '../shell';
import { reloadPage } from '../windows/reloadPage';
import { windowManager } from '../windows/windowManager';
import { zoomIn, zoomOut } from '../windows/zoom';

type KeyActions = Partial<Record<ShortcutName, (window: ShellWindow) => unknown>>;

/** Keys whose whole work is the page's. */
const PUSHES: { [Name in ShortcutName]?: KeyPushes[string] } = {
  NewFile: ['menu:new-file', {}],
  OpenSettings: ['menu:open-settings', {}],
  Save: ['file-menu-command', { command: 'save-file' }],
  Find: ['menu:find', {}],
  ToggleExplorer: ['menu:toggle-explorer', {}],
  ToggleTerminal: ['menu:toggle-terminal', {}],
};

/** The focused item of the project tree is shown in the system's file manager; without one the page is reloaded. */
function revealOrReload(window: ShellWindow): unknown {
  const item = getFocusedTreeItem(window.page);
  return item ? shell.system.showItemInFolder(item.path) : reloadPage(window, { ignoreCache: true });
}

const ACTIONS: KeyActions = {
  NewWindow: () => windowManager.createWindow(),
  OpenFolder: (window) => openFolderInWindow(window),
  ZoomIn: zoomIn,
  ZoomOut: zoomOut,
  ForceReload: revealOrReload,
  ToggleDeveloperTools: ({ page }) => page.toggleDevTools(),
};

/** Elsewhere, the menu binds it. */
const ON_MAC: KeyActions = { Exit: () => shell.app.quit() };

/** Keys that mean the same wherever the focus is; the page never sees them. */
export function handleWindowKeys(window: ShellWindow): void {
  const isMac = shell.app.platform === 'darwin';
  const byAccelerator = <Value>(byName: { [Name in ShortcutName]?: Value }) =>
    Object.entries(byName).map(([name, value]): [string, Value] => [
      acceleratorOf(name as ShortcutName, isMac),
      value,
    ]);
  // The plus sign needs Shift on most keyboards.
  const actions = [...byAccelerator({ ...ACTIONS, ...(isMac && ON_MAC) }), ['CmdOrCtrl+=', zoomIn] as const];
  window.page.takeKeys(
    actions.map(([accelerator]) => accelerator),
    Object.fromEntries(byAccelerator(PUSHES)),
  );
  window.page.on('beforeKey', (pressed) => {
    const [, action] = actions.find(([accelerator]) => matchesAccelerator(accelerator, pressed, isMac)) ?? [];
    if (!action) return;
    pressed.prevent();
    void action(window);
  });
}
