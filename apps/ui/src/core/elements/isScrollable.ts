/** Whether it scrolls up and down as soon as it holds more than it can show. */
export const isScrollable = (element: HTMLElement): boolean =>
  /auto|scroll/.test(getComputedStyle(element).overflowY);
