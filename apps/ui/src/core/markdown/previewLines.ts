// A preview marks its blocks with the line of the text that they come from, in `data-line`.

const linesOf = (container: Element): HTMLElement[] => [
  ...container.querySelectorAll<HTMLElement>('[data-line]'),
];

/** The line at the top of the preview. */
export function previewTopLine(container: Element): number | null {
  const top = container.getBoundingClientRect().top + 1;
  const elements = linesOf(container);
  const shown = elements.findLast((element) => element.getBoundingClientRect().top <= top) ?? elements[0];
  const line = Number(shown?.dataset.line ?? Number.NaN);
  return Number.isFinite(line) ? line : null;
}

/** The element that shows a line of the text. */
export function findElementForLine(container: Element, line: number): HTMLElement | null {
  const elements = linesOf(container);
  const next = elements.findIndex((element) => Number(element.dataset.line) > line);
  const found = next < 0 ? elements.at(-1) : elements[Math.max(0, next - 1)];
  return found ?? null;
}
