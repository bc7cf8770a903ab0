/** Hears of the first signal that asks the program to end. A second one of its kind ends it at once. */
export function onceInterrupted(listener: (signal: NodeJS.Signals) => void): void {
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.once(signal, () => listener(signal));
}
