import { writesSettled } from '@pelmor/engine/node';
import { shell } from '../shell';
import { markQuitting } from '../windows/closeGuard';
import { confirmUnsavedBeforeClose } from '../windows/confirmUnsaved';
import { markRestoreWindowsOnRelaunch } from './restoreFlag';

let approved = false;
let asking = false;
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
  });
}

async function approveQuit(): Promise<boolean> {
  asking = true;
  try {
    const windows = shell.windows.all();
    const parent = shell.windows.focused() ?? windows[0] ?? null;
    if (!(await confirmUnsavedBeforeClose(windows, parent, 'quit'))) return false;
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
