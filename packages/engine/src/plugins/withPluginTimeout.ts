const LIMIT_SECONDS = 10;

/** Waits for a plugin, but not for ever: one that hangs would hold up all the others, or the end of the application. */
export function withPluginTimeout<Value>(
  what: 'load' | 'unload',
  work: Value | Promise<Value>,
): Promise<Value> {
  return new Promise((resolve, reject) => {
    const giveUp = () => reject(new Error(`The plugin did not ${what} within ${LIMIT_SECONDS} seconds.`));
    const timer = setTimeout(giveUp, LIMIT_SECONDS * 1000);
    Promise.resolve(work)
      .then(resolve, reject)
      .finally(() => clearTimeout(timer));
  });
}
