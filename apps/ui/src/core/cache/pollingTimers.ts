import type { TimeoutProvider } from '@tanstack/react-query';
import { isUserAway, whenUserIsBack } from '../helpers/userPresence';

const callOffs = new Map<number | undefined, () => void>();

/**
 * The cache's timers. Its intervals only catch what the core's events have missed, and are most of an idle window's
 * work: one that falls due while the user is away waits for the next key or move.
 */
export const pollingTimers: TimeoutProvider<number> = {
  setTimeout: (task, delay) => Number(setTimeout(task, delay)),
  clearTimeout: (id) => clearTimeout(id),
  setInterval(poll, delay) {
    const id = Number(
      setInterval(() => (isUserAway() ? callOffs.set(id, whenUserIsBack(poll)) : poll()), delay),
    );
    return id;
  },
  clearInterval(id) {
    clearInterval(id);
    callOffs.get(id)?.();
    callOffs.delete(id);
  },
};
