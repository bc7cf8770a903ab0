/*
 * Answers the requests a page sends for application commands and for the editor's context menus.
 * Each handler gets the calling window or page and either acts on it directly, as zoom and full
 * screen do, or sends a message back to the page, which carries out saving or closing the project
 * itself. Registration happens once, through `registerApp`.
 */
import { appChannels, contextMenuChannels } from '@pelmor/contract';
import type { MenuItem, ShellWindow } from '@pelmor/shell';
import { registerChannels } from '../ipc/registerChannels';
import { openFolderInWindow } from '../project/openFolder';
import { shell } from '../shell';
import { createNewDocumentTab } from '../tabs/createNewDocumentTab';
import { reloadPage } from '../windows/reloadPage';
import { zoomIn, zoomOut } from '../windows/zoom';

/**
 * These bounds hold for the menu channels alone; `handleWindowKeys` calls the same zoom functions
 * with nothing but the window.
 */
const MOST_ZOOM = 3;
const LEAST_ZOOM = -2;

/** Addresses come from documents and servers: anything but these could start a program. */
export const isWebAddress = (url: unknown): url is string =>
  typeof url === 'string' && URL.canParse(url) && /^(https?|mailto):$/.test(new URL(url).protocol);

/** The page's own menu gives the same commands as the application menu. */
export function registerAppHandlers(): void {
  // Without a window the message is dropped silently. Save sends the same channel and payload as
  // the key in `windowKeys.ts`, so the page needs one listener for both.
  const tellPage = (window: ShellWindow | null, channel: string, payload: unknown = {}) =>
    window?.page.send(channel, payload);

  registerChannels(appChannels, {
    'open-external': (_event, url) => {
      if (isWebAddress(url)) void shell.system.openExternal(url);
    },
    'app:getUserDataPath': () => shell.app.paths.userData,
    'get-app-version': () => shell.app.version,
    'app:metrics': () => shell.app.metrics(),
    'menu:newFile': ({ window }) => createNewDocumentTab(window),
    'menu:openFolder': async ({ window }) => {
      if (window) await openFolderInWindow(window);
    },
    'menu:save': ({ window }) => tellPage(window, 'file-menu-command', { command: 'save-file' }),
    'menu:closeProject': ({ window }) => tellPage(window, 'directory:close-project'),
    'menu:toggleExplorer': ({ window }) => tellPage(window, 'menu:toggle-explorer'),
    'menu:toggleTerminal': ({ window }) => tellPage(window, 'menu:toggle-terminal'),
    'menu:reload': async ({ window }) => {
      if (window) await reloadPage(window);
    },
    'menu:forceReload': async ({ window }) => {
      if (window) await reloadPage(window, { ignoreCache: true });
    },
    'menu:resetZoom': ({ page }) => page.setZoomLevel(0),
    'menu:zoomIn': ({ window }) => {
      if (window) zoomIn(window, MOST_ZOOM);
    },
    'menu:zoomOut': ({ window }) => {
      if (window) zoomOut(window, LEAST_ZOOM);
    },
    'menu:toggleFullScreen': ({ window }) => window?.setFullScreen(!window.isFullScreen()),
    'menu:toggleDevTools': ({ page }) => page.toggleDevTools(),
    'menu:quit': () => shell.app.quit(),
  });
}

export function registerContextMenuHandlers(): void {
  const show = (window: ShellWindow | null, items: MenuItem[], position: { x: number; y: number }) => {
    // The window may have closed since the page asked, and a menu needs a live one to open over.
    if (window && !window.isDestroyed()) void shell.menus.popup(items, window, position);
  };
  registerChannels(contextMenuChannels, {
    'show-editor-context-menu': ({ window }, { x, y }) =>
      show(
        window,
        [
          { label: 'Cut', role: 'cut' },
          { label: 'Copy', role: 'copy' },
          { label: 'Paste', role: 'paste' },
          { type: 'separator' },
          { label: 'Select All', role: 'selectAll' },
        ],
        { x, y },
      ),
    'show-editor-copy-context-menu': ({ window }, { x, y, selectedText }) =>
      show(
        window,
        [
          {
            label: 'Copy',
            enabled: Boolean(selectedText),
            // Copies the text that came with the request, where the editor's menu relies on the
            // `copy` role. With no selected text the item is disabled.
            action: () => shell.system.writeClipboardText(selectedText),
          },
        ],
        { x, y },
      ),
  });
}
