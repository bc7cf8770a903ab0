/*
 * Settles whether windows may close, quit or reload while tabs hold unsaved text. Each step can
 * end the run with false: the wait for unfinished work, the question about windows that don't
 * answer, the main question, and the saving. True means that the caller can go ahead at once,
 * since saving or discarding is over by then. The windows themselves are left alone here.
 */
import type { ShellWindow } from '@pelmor/shell';
import { shell } from '../shell';
import { waitForUnfinishedWork } from './unfinishedWork';
import { queryUnsavedTabs, saveUnsavedForPaths } from './unsavedTabs';

const VERBS = { close: 'Close', quit: 'Quit', reload: 'Reload' };
export type UnsavedMode = keyof typeof VERBS;

const listeners: ((windows: ShellWindow[]) => Promise<void>)[] = [];

/** Called with windows whose unsaved work the user has given up, before they go. */
export const onUnsavedDiscarded = (listener: (windows: ShellWindow[]) => Promise<void>): void => {
  listeners.push(listener);
};

const list = (titles: string[]) => titles.map((title) => `• ${title}`).join('\n');
/**
 * One title, say `a.ts`, gives `"a.ts" has unsaved changes.`; three give `3 tabs have unsaved
 * changes.`
 */
const count = (titles: string[], one: string, many: string) =>
  titles.length === 1 ? `"${titles[0]}" ${one}` : `${titles.length} tabs ${many}`;

/** On macOS, the application stays without a window. */
const endsApplication = (windows: ShellWindow[], mode: UnsavedMode): boolean =>
  mode === 'quit' ||
  (mode === 'close' &&
    shell.app.platform !== 'darwin' &&
    shell.windows.all().every((window) => windows.includes(window)));

/** True when the caller may go ahead: nothing is unsaved, or the user has decided what becomes of it. */
export async function confirmUnsavedBeforeClose(
  windows: ShellWindow[],
  parent: ShellWindow | null,
  mode: UnsavedMode,
): Promise<boolean> {
  // A reload, or closing one of several windows, skips this wait, because the application goes on
  // running.
  if (endsApplication(windows, mode) && !(await waitForUnfinishedWork(parent))) return false;
  const verb = VERBS[mode];
  const { titles, silent } = await queryUnsavedTabs(windows);
  // Agreeing here covers only the silent windows. Titles from the others still lead to the main
  // question below.
  if (silent.length > 0 && !(await confirmSilent(titles, verb))) return false;
  if (titles.length === 0) return true;
  // The parent can be destroyed during the awaits above, so it is checked again right before each
  // dialog that uses it.
  const choice = await shell.dialogs.message(parent?.isDestroyed() ? null : parent, {
    type: 'warning',
    buttons: [`Save All & ${verb}`, "Don't Save", 'Cancel'],
    defaultId: 0,
    cancelId: 2,
    title: 'Unsaved Changes',
    message: count(titles, 'has unsaved changes.', 'have unsaved changes.'),
    ...(titles.length > 1 && { detail: list(titles) }),
  });
  if (choice === 1) {
    // Nobody was asked about what a silent window holds.
    const answered = windows.filter((window) => !silent.includes(window));
    // Awaited, so every listener has finished before the caller closes or reloads anything; one
    // that rejects makes the whole call reject.
    await Promise.all(listeners.map((listener) => listener(answered)));
  }
  // Only "Save All" (0) goes on to saving; "Don't Save" (1) gives true and "Cancel" (2) false.
  if (choice !== 0) return choice === 1;
  const { cancelled, failed } = await saveUnsavedForPaths([], { windows, includeUntitled: true });
  if (cancelled) return false;
  return failed.length === 0 || confirmLoss(failed, parent, verb);
}

async function confirmLoss(failed: string[], parent: ShellWindow | null, verb: string): Promise<boolean> {
  const warning = 'Going ahead will lose those changes.';
  // Cancel is both the default and the result of dismissing the dialog, so changes are given up
  // only by choosing the first button.
  const choice = await shell.dialogs.message(parent?.isDestroyed() ? null : parent, {
    type: 'error',
    buttons: [`${verb} Anyway`, 'Cancel'],
    defaultId: 1,
    cancelId: 1,
    title: 'Could Not Save',
    message: count(failed, 'could not be saved.', 'could not be saved.'),
    detail: failed.length > 1 ? `${list(failed)}\n\n${warning}` : warning,
  });
  return choice === 0;
}

/** A page that hangs may hold anything, so only the user can give it up. */
async function confirmSilent(titles: string[], verb: string): Promise<boolean> {
  // Tied to no window, since the caller's parent may itself be the one that doesn't answer.
  const choice = await shell.dialogs.message(null, {
    type: 'warning',
    buttons: [`${verb} Anyway`, 'Cancel'],
    defaultId: 1,
    cancelId: 1,
    title: 'Unsaved Changes',
    message: 'A window does not answer, so it may have unsaved changes.',
    detail: titles.length
      ? 'You will be asked about the other windows next.'
      : 'Going ahead will lose any changes that it holds.',
  });
  return choice === 0;
}
