/*
 * Brings the updater's toasts and dialogs to the user. Both raise the application first and then
 * address the window focused last, or else the first open one. With no window at all a toast is
 * dropped, while a dialog is still requested, with null for its window.
 */
import type { MessageOptions, ShellWindow } from '@pelmor/shell';
import { shell } from '../shell';
import { windowManager } from '../windows/windowManager';

const TOAST_MS = 5000;

export const frontWindow = (): ShellWindow | null =>
  windowManager.lastFocused() ?? shell.windows.all()[0] ?? null;

export function showToast(kind: 'info' | 'warning' | 'error', title: string, description: string): void {
  shell.app.bringToFront();
  frontWindow()?.page.send(`toast:${kind}`, { title, description, duration: TOAST_MS });
}

export const showBusyToast = (): void =>
  showToast(
    'info',
    'Update In Progress',
    'An update is already in progress. Please wait for it to complete.',
  );

/** True for the first button; closing the dialog chooses the last. */
export async function showDialog(
  options: Pick<MessageOptions, 'title' | 'message' | 'detail' | 'buttons' | 'isUnasked'>,
): Promise<boolean> {
  shell.app.bringToFront();
  // With two buttons, closing gives 1 and so false; with a single button it gives 0, which counts
  // as true.
  const cancelId = options.buttons.length - 1;
  const choice = await shell.dialogs.message(frontWindow(), {
    type: 'info',
    defaultId: 0,
    cancelId,
    ...options,
  });
  return choice === 0;
}
