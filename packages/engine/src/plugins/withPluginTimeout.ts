/** What the plugin has begun goes on all the same. */
export class PluginTimeoutError extends Error {}

const LIMIT_SECONDS = { load: 10, unload: 10, answer: 30 };

/** Waits for a plugin, but not for ever: one that hangs would hold up all the others, or the end of the application. */
export function withPluginTimeout<Value>(
  what: keyof typeof LIMIT_SECONDS,
  work: Value | Promise<Value>,
): Promise<Value> {
  return new Promise((resolve, reject) => {
    const seconds = LIMIT_SECONDS[what];
    const giveUp = () =>
      reject(new PluginTimeoutError(`The plugin did not ${what} within ${seconds} seconds.`));
    const timer = setTimeout(giveUp, seconds * 1000);
    Promise.resolve(work)
      .then(resolve, reject)
      .finally(() => clearTimeout(timer));
  });
}
