/*
 * Brings links to a page: a window is found or made, brought to the front and sent the link as a
 * `handle-login` message. Links arrive through the `openUrl` event or, on Windows, as the last
 * argument of a further start.
 */
import { shell } from '../shell';
import { reloadPage } from '../windows/reloadPage';
import { windowManager } from '../windows/windowManager';

/** Hands a link of the `pelmor` protocol to the last focused window. Any web site can send one. */
export async function openDeepLink(link: string): Promise<void> {
  const window = windowManager.lastFocused() ?? (await windowManager.createWindow());
  if (window.isMinimized()) window.restore();
  window.focus();
  // Awaited before the send, so that the message doesn't go out ahead of the reload.
  if (link.includes('isRefresh=')) await reloadPage(window);
  window.page.send('handle-login', link);
}

export const isDeepLink = (argument: string | undefined): argument is string =>
  Boolean(argument?.startsWith('pelmor://'));

export function registerDeepLinkHandlers(): void {
  shell.app.on('openUrl', (link) => {
    if (isDeepLink(link)) void openDeepLink(link);
  });
  if (shell.app.platform !== 'win32') return;
  shell.app.on('secondLaunch', (argv) => {
    const link = argv.at(-1);
    if (isDeepLink(link)) void openDeepLink(link);
  });
}
