import { writesSettled } from '@pelmor/engine/node';
import type { ShellWindow } from '@pelmor/shell';
import { shell } from '../shell';
import { markQuitting } from './closeGuard';
import { confirmUnsavedBeforeClose } from './confirmUnsaved';
import { markRestoreWindowsOnRelaunch } from './restoreFlag';

let approved = false;
let asking = false;
/** The window that shows the question. */
let askedIn: ShellWindow | null = null;
const lastThings: (() => unknown)[] = [];

/** Work that must be done before the process ends; run once quitting is approved. */
export const beforeQuit = (task: () => unknown): void => {
  lastThings.push(task);
};

/** Holds every request to quit back until the user has decided about unsaved work. */
export function installQuitGuard(): void {
  shell.app.on('quitRequested', (event) => {
    if (approved) return;
    event.prevent();
    if (!asking) void approveQuit().then((agreed) => agreed && shell.app.quit());
    else if (askedIn && !askedIn.isDestroyed()) askedIn.focus();
  });
}

async function approveQuit(): Promise<boolean> {
  asking = true;
  try {
    const windows = shell.windows.all();
    askedIn = shell.windows.focused() ?? windows[0] ?? null;
    const agreed = await confirmUnsavedBeforeClose(windows, askedIn, 'quit');
    // The end of a session takes the windows away while they ask. Their drafts have copies.
    if (!agreed && shell.windows.all().length > 0) return false;
    await Promise.allSettled(lastThings.map(async (task) => task()));
    await writesSettled();
    markQuitting();
    approved = true;
    return true;
  } finally {
    asking = false;
  }
}

/** Ends this run and starts the next with the same windows, once the user agrees. */
export async function restartApplication(): Promise<boolean> {
  if (asking || !(await approveQuit())) return false;
  markRestoreWindowsOnRelaunch();
  shell.app.relaunch();
  shell.app.quit();
  return true;
}
