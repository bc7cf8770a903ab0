const tails = new Map<string, Promise<unknown>>();

/**
 * Runs a task after every earlier one with the same key has ended, whether it succeeded or not. Several keys are taken
 * in one synchronous step, so tasks that share some can't wait for each other.
 */
export function enqueue<Result>(
  key: string | readonly string[],
  task: () => Promise<Result>,
): Promise<Result> {
  const keys = [key].flat();
  const result = Promise.all(keys.map((name) => tails.get(name))).then(task);
  const tail = result
    .catch(() => {})
    .then(() => {
      for (const name of keys) if (tails.get(name) === tail) tails.delete(name);
    });
  for (const name of keys) tails.set(name, tail);
  return result;
}
