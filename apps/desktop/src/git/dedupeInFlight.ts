type Task<Rest extends unknown[], Value> = (key: string, ...rest: Rest) => Promise<Value>;

/** One run at a time a key; those who ask meanwhile share it. */
export function dedupeInFlight<Rest extends unknown[], Value>(task: Task<Rest, Value>): Task<Rest, Value> {
  const running = new Map<string, Promise<Value>>();
  return (key, ...rest) => {
    const current = running.get(key);
    if (current) return current;
    const started = task(key, ...rest).finally(() => running.delete(key));
    running.set(key, started);
    return started;
  };
}

/** One run at a time a key; those who ask meanwhile share the next, since this one may have missed their change. */
export function dedupeNextRun<Rest extends unknown[], Value>(task: Task<Rest, Value>): Task<Rest, Value> {
  const runs = new Map<string, { current: Promise<Value>; next?: Promise<Value> }>();
  const start: Task<Rest, Value> = (key, ...rest) => {
    const current = task(key, ...rest).finally(() => {
      if (!runs.get(key)?.next) runs.delete(key);
    });
    runs.set(key, { current });
    return current;
  };
  return (key, ...rest) => {
    const run = runs.get(key);
    const again = () => start(key, ...rest);
    if (!run) return again();
    run.next ??= run.current.then(again, again);
    return run.next;
  };
}
