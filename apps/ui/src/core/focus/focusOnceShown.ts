/** What the keyboard goes to may be drawn for the first time, and wait for data. */
const LONGEST_WAIT_MS = 5000;

/** Leads the keyboard to an element as soon as it is there, unless the user goes on elsewhere before. */
export function focusOnceShown(find: () => HTMLElement | null | undefined): void {
  const before = document.activeElement;
  const until = performance.now() + LONGEST_WAIT_MS;
  const end = new AbortController();
  // The focus alone doesn't tell: on its way to another place it is on the body for a moment.
  for (const input of ['keydown', 'pointerdown']) {
    window.addEventListener(input, () => end.abort(), { capture: true, signal: end.signal });
  }
  const enter = () => {
    const isStillFree = document.activeElement === before || document.activeElement === document.body;
    if (!isStillFree || performance.now() > until) end.abort();
    if (end.signal.aborted) return;
    find()?.focus();
    requestAnimationFrame(enter);
  };
  enter();
}
