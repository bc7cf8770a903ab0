/** What the keyboard goes to may be drawn for the first time, and wait for data. */
const LONGEST_WAIT_MS = 5000;

/** Leads the keyboard to an element as soon as it is there, unless the user has gone elsewhere by then. */
export function focusOnceShown(find: () => HTMLElement | null | undefined): void {
  // Where the keyboard is now may be gone before the element comes.
  const places = [document.activeElement, document.body];
  const until = performance.now() + LONGEST_WAIT_MS;
  const enter = () => {
    if (!places.includes(document.activeElement) || performance.now() > until) return;
    find()?.focus();
    if (places.includes(document.activeElement)) requestAnimationFrame(enter);
  };
  enter();
}
