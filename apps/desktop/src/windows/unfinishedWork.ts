import { setTimeout as wait } from 'node:timers/promises';
import type { ShellWindow } from '@pelmor/shell';
import { shell } from '../shell';

const SHOWS_AFTER = 1000;
/** One step often leads to another, and the page hears how it went. */
const NEXT_STEP_WITHIN = 300;

const unfinished = new Map<Promise<unknown>, string>();

/** For what another program does at the user's wish. Without the core it goes on, but nobody hears how it went. */
export function finishBeforeQuitting<Result>(name: string, work: Promise<Result>): Promise<Result> {
  unfinished.set(work, name);
  return work.finally(() => unfinished.delete(work));
}

async function workSettled(): Promise<void> {
  while (unfinished.size > 0) {
    await Promise.allSettled(unfinished.keys());
    await wait(NEXT_STEP_WITHIN);
  }
}

/** True when the application may end: all is done, or the user won't wait for it. */
export async function waitForUnfinishedWork(parent: ShellWindow | null): Promise<boolean> {
  if (unfinished.size === 0) return true;
  const settled = new AbortController();
  await Promise.race([workSettled().then(() => settled.abort()), wait(SHOWS_AFTER)]);
  if (settled.signal.aborted) return true;
  const names = [...new Set(unfinished.values())].join(', ');
  const question = {
    type: 'info' as const,
    buttons: ['Quit Anyway', 'Cancel'],
    defaultId: 1,
    cancelId: 1,
    title: 'Not Finished Yet',
    message: `Still running: ${names}`,
    detail: 'Pelmor quits as soon as this is done. If you quit now, what has begun goes on by itself.',
    isUnasked: true,
  };
  const choice = await shell.dialogs.message(parent?.isDestroyed() ? null : parent, question, settled.signal);
  return choice === 0 || settled.signal.aborted;
}
