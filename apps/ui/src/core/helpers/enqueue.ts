const tails = new Map<string, Promise<unknown>>();

/** Runs a task after every earlier one with the same key has ended, whether it succeeded or not. */
export function enqueue<Result>(key: string, task: () => Promise<Result>): Promise<Result> {
  const result = (tails.get(key) ?? Promise.resolve()).then(task);
  const tail = result
    .catch(() => {})
    .then(() => {
      if (tails.get(key) === tail) tails.delete(key);
    });
  tails.set(key, tail);
  return result;
}
