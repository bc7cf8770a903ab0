/*
 * Keeps a window's place and size on disk while it is open, and writes them once more as it
 * closes. A move or resize restarts a timer, and once the window has been still for half a second,
 * `settle` takes its bounds if it is in its normal state. Maximized, minimized or full-screen
 * bounds don't replace the normal ones; closing adds a flag for full screen or maximized instead.
 */
import type { Bounds, ShellWindow } from '@pelmor/shell';
import { shell } from '../shell';
import { type WindowBounds, windowFiles } from './windowFiles';

const STILL_FOR = 500;
const NEARLY = 4;

/** macOS fills the screen by its own zoom, which no other state shows. */
export function isNativeZoom(window: ShellWindow): boolean {
  if (shell.app.platform !== 'darwin' || window.isDestroyed()) return false;
  const bounds = window.getBounds();
  const area = shell.windows.workArea({
    x: bounds.x + bounds.width / 2,
    y: bounds.y + bounds.height / 2,
  });
  // A work area 875 high and a window 872 high differ by 3 and still match; a difference of 5 in
  // one value is enough for false.
  return (['x', 'y', 'width', 'height'] as const).every((key) => Math.abs(bounds[key] - area[key]) <= NEARLY);
}

export const isNormalState = (window: ShellWindow): boolean =>
  !window.isDestroyed() &&
  !window.isMaximized() &&
  !window.isMinimized() &&
  !window.isFullScreen() &&
  !isNativeZoom(window);

/** Remembers the size that a window returns to from full screen, and writes it beside how it was closed. */
export function trackBounds(window: ShellWindow, id: string, saved: Bounds | null): void {
  let normal = saved ?? (isNormalState(window) ? window.getBounds() : null);
  let beforeGesture: Bounds | null = null;
  let timer: NodeJS.Timeout | undefined;

  const settle = () => {
    timer = undefined;
    beforeGesture = null;
    if (!isNormalState(window)) return;
    normal = window.getBounds();
    windowFiles.writeBounds(id, normal);
  };
  const restart = () => {
    clearTimeout(timer);
    timer = setTimeout(settle, STILL_FOR);
    timer.unref();
  };
  window.on('move', restart);
  window.on('resize', restart);
  window.on('willResize', () => {
    if (!beforeGesture && isNormalState(window)) normal = beforeGesture = window.getBounds();
  });
  window.on('close', () => {
    clearTimeout(timer);
    if (window.isDestroyed()) return;
    // clearTimeout leaves the variable set, so it still tells that the last move had not settled.
    if (timer && isNormalState(window)) normal = window.getBounds();
    timer = undefined;
    const bounds: WindowBounds = { ...(normal ?? window.getBounds()) };
    if (window.isFullScreen()) bounds.isFullScreen = true;
    else if (window.isMaximized() || isNativeZoom(window)) bounds.isMaximized = true;
    windowFiles.writeBounds(id, bounds);
  });
}
