/*
 * Creates a workbench window in its saved place, connects it to events, the close guard and
 * reloading, and shows it once it is ready.
 */
import type { ShellWindow } from '@pelmor/shell';
import { windowEventBroadcaster } from '../log/windowEventBroadcaster';
import { shell } from '../shell';
import { installWindowCloseGuard } from './closeGuard';
import { reloadPage } from './reloadPage';
import type { WindowBounds } from './windowFiles';

/** A workbench window where it last stood, not loaded yet. */
export async function openAppWindow(saved: WindowBounds | null): Promise<ShellWindow> {
  // Without saved bounds it is 1200 by 800 and gets no `x` or `y`, which leaves its place to the
  // shell.
  const window = await shell.windows.create({
    width: saved?.width ?? 1200,
    height: saved?.height ?? 800,
    ...(saved && { x: saved.x, y: saved.y }),
    minWidth: 384,
    minHeight: 384,
  });
  window.on('readyToShow', () => {
    if (saved?.isMaximized) window.maximize();
    window.show();
    if (saved?.isFullScreen) window.setFullScreen(true);
  });
  windowEventBroadcaster.registerWindow(window);
  installWindowCloseGuard(window);
  window.page.on('reloadRequested', () => void reloadPage(window));
  return window;
}
