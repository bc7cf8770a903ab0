import { AsyncLocalStorage } from 'node:async_hooks';
import { messageOf } from '@pelmor/contract';
import { withPluginTimeout } from '@pelmor/engine';

/** The plugin whose code is under way, also in the timers and promises that it has begun. */
const called = new AsyncLocalStorage<string>();

/** Runs code of a plugin from elsewhere. One that never ends would hold up the run. */
export const callPlugin = <Value>(
  id: string,
  what: 'load' | 'answer',
  work: () => Value | Promise<Value>,
): Promise<Value> => called.run(id, () => withPluginTimeout(what, (async () => work())()));

/** As long as scripts get for what they don't await. */
const MOST_IDLE_WAIT_MS = 2000;

/** Waits for what plugins have begun without awaiting it, since a failure in it fails the run. */
export const untilIdle = (): Promise<unknown> =>
  new Promise((resolve) => {
    process.once('beforeExit', resolve);
    setTimeout(resolve, MOST_IDLE_WAIT_MS).unref();
  });

/** Keeps plugins from ending the process, by failures that nobody awaits or by themselves: the report would be lost. */
export function outlivePlugins(onFailure: (sentence: string) => void): void {
  const report = (failure: unknown) => {
    const id = called.getStore();
    const reason = [failure, failure instanceof Error && failure.cause].filter(Boolean).map(messageOf);
    onFailure(`${id ? `The plugin "${id}"` : 'Something'} failed outside of a request: ${reason.join(': ')}`);
  };
  process.on('unhandledRejection', report).on('uncaughtException', report);
  process.exit = () => {
    throw new Error("process.exit() can't be called here.");
  };
}
