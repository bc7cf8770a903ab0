import type { ShellWindow } from '@pelmor/shell';
import { windowEventBroadcaster } from '../log/windowEventBroadcaster';
import { shell } from '../shell';
import { installWindowCloseGuard } from './closeGuard';
import { reloadPage } from './reloadPage';
import type { WindowBounds } from './windowFiles';

/** So much of a window must show that it can be taken hold of. */
const GRIP = 48;

/** The screen that a window last stood on may be gone. */
function moveIntoSight(window: ShellWindow): void {
  const { x, y, width, height } = window.getBounds();
  const area = shell.windows.workArea({ x: x + width / 2, y: y + height / 2 });
  const isSeen = (start: number, size: number, from: number, room: number) =>
    start + size >= from + GRIP && start <= from + room - GRIP;
  if (isSeen(x, width, area.x, area.width) && isSeen(y, height, area.y, area.height)) return;
  const fit = (start: number, size: number, from: number, room: number) =>
    Math.max(from, Math.min(start, from + room - size));
  window.setBounds({
    x: fit(x, width, area.x, area.width),
    y: fit(y, height, area.y, area.height),
    width: Math.min(width, area.width),
    height: Math.min(height, area.height),
  });
}

/** A workbench window where it last stood, not loaded yet. */
export async function openAppWindow(saved: WindowBounds | null): Promise<ShellWindow> {
  const window = await shell.windows.create({
    width: saved?.width ?? 1200,
    height: saved?.height ?? 800,
    ...(saved && { x: saved.x, y: saved.y }),
    minWidth: 384,
    minHeight: 384,
  });
  window.on('readyToShow', () => {
    moveIntoSight(window);
    if (saved?.isMaximized) window.maximize();
    window.show();
    if (saved?.isFullScreen) window.setFullScreen(true);
  });
  windowEventBroadcaster.registerWindow(window);
  installWindowCloseGuard(window);
  window.page.on('reloadRequested', () => void reloadPage(window));
  return window;
}
