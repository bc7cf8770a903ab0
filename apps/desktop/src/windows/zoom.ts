import type { ShellWindow } from '@pelmor/shell';

const STEP = 0.5;

/** A window that is already further in than this step reaches stays where it is. */
export function zoomIn({ page }: ShellWindow, most = 1): void {
  const level = page.getZoomLevel();
  page.setZoomLevel(Math.max(level, Math.min(level + STEP, most)));
}

export function zoomOut({ page }: ShellWindow, least = -1): void {
  const level = page.getZoomLevel();
  page.setZoomLevel(Math.min(level, Math.max(level - STEP, least)));
}
