import type { Place } from './rememberPlace';

/** What the keyboard goes to may be drawn for the first time, and wait for data. */
const LONGEST_WAIT_MS = 5000;

/** Leads the keyboard to an element as soon as it is there, unless the user goes on elsewhere before. */
export function focusOnceShown(place: Place, find: () => HTMLElement | null | undefined): void {
  const until = performance.now() + LONGEST_WAIT_MS;
  const enter = () => {
    if (!place.isUnchanged() || performance.now() > until) return;
    const element = find();
    element?.focus();
    if (!element || document.activeElement !== element) requestAnimationFrame(enter);
  };
  enter();
}
