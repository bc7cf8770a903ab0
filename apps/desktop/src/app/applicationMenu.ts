/*
 * Builds the whole application menu anew from the stored recent paths, so `refreshApplicationMenu`
 * has to run again whenever that list changes.
 */
import { basename } from 'node:path';
import type { MenuItem } from '@pelmor/shell';
import { showProject } from '../project/openFolder';
import { clearRecentPaths, readRecentPaths } from '../project/recentPaths';
import { shell } from '../shell';
import { windowManager } from '../windows/windowManager';
import { menuTemplate, push } from './menuTemplate';

export async function refreshApplicationMenu(): Promise<void> {
  shell.menus.setApplicationMenu(menuTemplate(recentItems(await readRecentPaths())));
}

function recentItems(paths: string[]): MenuItem[] {
  // A disabled entry keeps the submenu from being empty.
  if (paths.length === 0) return [{ label: 'No recent projects', enabled: false }];
  return [
    ...paths.map((path) => ({
      label: basename(path),
      sublabel: path,
      action: () => void showProject(windowManager.lastFocused(), path),
    })),
    { type: 'separator' },
    { label: 'Clear Recently Opened', action: () => void clearRecent() },
  ];
}

/**
 * The list is cleared before the refresh, which reads it back; the page is told in between.
 */
async function clearRecent(): Promise<void> {
  await clearRecentPaths();
  push('menu:clear-recent');
  await refreshApplicationMenu();
}
