const AWAY_AFTER_MS = 5000;

let activeAt = performance.now();
const waiting = new Set<() => void>();

export const isUserAway = (): boolean => performance.now() - activeAt > AWAY_AFTER_MS;

/** Runs a task once, soon after the user's next key or move. Gives back what calls it off. */
export function whenUserIsBack(task: () => void): () => void {
  waiting.add(task);
  return () => void waiting.delete(task);
}

function runWaiting(): void {
  for (const task of [...waiting]) if (waiting.delete(task)) task();
}

function noteActivity(): void {
  if (isUserAway()) requestIdleCallback(runWaiting, { timeout: 200 });
  activeAt = performance.now();
}

export function followUserPresence(): void {
  for (const type of ['keydown', 'pointermove', 'pointerdown', 'wheel'])
    addEventListener(type, noteActivity, { capture: true, passive: true });
  addEventListener('focus', noteActivity);
}
