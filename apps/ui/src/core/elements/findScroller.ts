const isScrollable = (element: HTMLElement): boolean =>
  /auto|scroll/.test(getComputedStyle(element).overflowY);

/** The outermost element in another one that scrolls its content up and down. */
export const findScroller = (around: HTMLElement): HTMLElement | undefined =>
  [...around.querySelectorAll<HTMLElement>('*')].find(isScrollable);
