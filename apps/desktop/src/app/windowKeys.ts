import type { KeyPushes, PageKey, ShellWindow } from '@pelmor/shell';
import { meaningOf } from '@pelmor/shell/accelerators';
import { getFocusedTreeItem } from '../file-system/focusedTreeItem';
import { openFolderInWindow } from '../project/openFolder';
import { shell } from '../shell';
import { reloadPage } from '../windows/reloadPage';
import { windowManager } from '../windows/windowManager';
import { zoomIn, zoomOut } from '../windows/zoom';

interface WindowKey {
  keys: string[];
  shift?: boolean;
  action: (window: ShellWindow) => unknown;
}

/** Keys whose whole work is the page's. */
const pushes: KeyPushes = {
  'CmdOrCtrl+N': ['menu:new-file', {}],
  'CmdOrCtrl+,': ['menu:open-settings', {}],
  'CmdOrCtrl+S': ['file-menu-command', { command: 'save-file' }],
  'CmdOrCtrl+F': ['menu:find', {}],
  'CmdOrCtrl+Shift+E': ['menu:toggle-explorer', {}],
  'CmdOrCtrl+J': ['menu:toggle-terminal', {}],
};

const withMod: WindowKey[] = [
  { keys: ['n'], shift: true, action: () => windowManager.createWindow() },
  { keys: ['o'], action: (window) => openFolderInWindow(window) },
  { keys: ['=', '+'], action: zoomIn },
  { keys: ['-'], action: zoomOut },
];

/** The focused item of the project tree is shown in the system's file manager; without one the page is reloaded. */
function revealOrReload(window: ShellWindow): unknown {
  const item = getFocusedTreeItem(window.page);
  return item ? shell.system.showItemInFolder(item.path) : reloadPage(window, { ignoreCache: true });
}

/** Keys that mean the same wherever the focus is; the page never sees them. */
export function handleWindowKeys(window: ShellWindow): void {
  const isMac = shell.app.platform === 'darwin';
  const taken = withMod.flatMap(({ keys, shift }) =>
    keys.map((key) => `CmdOrCtrl+${shift ? 'Shift+' : ''}${key === '+' ? 'Plus' : key}`),
  );
  const others = isMac ? ['Cmd+Q', 'Option+Cmd+I', 'Option+Cmd+R'] : ['F12', 'Ctrl+Shift+R'];
  window.page.takeKeys([...taken, ...others], pushes);
  window.page.on('beforeKey', (pressed) => {
    const action = actionFor(pressed, isMac);
    if (!action) return;
    pressed.prevent();
    void action(window);
  });
}

function actionFor(pressed: PageKey, isMac: boolean): WindowKey['action'] | null {
  const { shift, alt, meta, control } = pressed;
  const key = meaningOf(pressed);
  const mod = isMac ? meta : control;
  if (!isMac && key === 'f12' && !control && !shift && !alt) return ({ page }) => page.toggleDevTools();
  if (!mod) return null;
  if (isMac && !control && !shift) {
    if (key === 'q' && !alt) return () => shell.app.quit();
    if (key === 'i' && alt) return ({ page }) => page.toggleDevTools();
  }
  if (key === 'r' && (isMac ? alt && !control && !shift : shift && !alt)) {
    return revealOrReload;
  }
  if (alt) return null;
  const plus = key === '+';
  return (
    withMod.find((entry) => entry.keys.includes(key) && (plus || Boolean(entry.shift) === shift))?.action ??
    null
  );
}
