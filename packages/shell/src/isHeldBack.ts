import type { Preventable } from './index';

/** Asks listeners, any of which can hold back what was going to happen. */
export function isHeldBack(ask: (event: Preventable) => void): boolean {
  let held = false;
  ask({
    prevent: () => {
      held = true;
    },
  });
  return held;
}
