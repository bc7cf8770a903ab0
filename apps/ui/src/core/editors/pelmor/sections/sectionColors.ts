import type { BlockNode } from '@pelmor/contract';

const sectionColorPalette = [
  '#6BA3D6',
  '#D4956A',
  '#5DBCB5',
  '#D47A93',
  '#8EC76A',
  '#A98ED4',
  '#CDB458',
  '#5BC0D9',
  '#D47272',
  '#6BBF92',
] as const;

/** A separator's `colorIndex` as a file may hold it: what is no number counts as 0. */
export const toColorIndex = (value: unknown): number =>
  typeof value === 'number' && Number.isFinite(value) ? Math.abs(Math.trunc(value)) : 0;

export const getSectionColor = (colorIndex: number): string =>
  sectionColorPalette[toColorIndex(colorIndex) % sectionColorPalette.length] ?? sectionColorPalette[0];

function withAlpha(color: string, alpha: number): string {
  const bytes = [1, 3, 5].map((start) => Number.parseInt(color.slice(start, start + 2), 16));
  return `rgba(${bytes.join(', ')}, ${alpha})`;
}

export const getSectionBandColor = (colorIndex: number): string =>
  withAlpha(getSectionColor(colorIndex), 0.6);
export const getSeparatorColor = (colorIndex: number): string => withAlpha(getSectionColor(colorIndex), 0.55);

/** A colour that neither neighbour has; -1 stands for no neighbour. `choice` is from 0 up to 1. */
export function pickSectionColorIndex(previous: number, next: number, choice = Math.random()): number {
  const free = [...sectionColorPalette.keys()].filter((index) => index !== previous && index !== next);
  return free[Math.floor(choice * free.length)] ?? 0;
}

/**
 * The colours of a document's separators. One that its neighbour above has is chosen anew, and so is one below 0. The section
 * above the first separator has colour 0. The same colours always give the same result, so a document looks alike at each opening.
 */
export function withDistinctNeighbours(colors: number[]): number[] {
  if (colors.every((color, index) => color >= 0 && color !== (colors[index - 1] ?? 0))) return colors;
  let previous = 0;
  return colors.map((color, index) => {
    const choose = () => pickSectionColorIndex(previous, colors[index + 1] ?? -1, ((index + 1) * 0.618) % 1);
    previous = color < 0 || color === previous ? choose() : color;
    return previous;
  });
}

/** The same for the JSON of a document that is being loaded, in place: there it counts as no edit. */
export function separateSectionColors({ content = [] }: BlockNode): void {
  const separators = content.filter(({ type }) => type === 'request-separator');
  // Imports write 0, and people none.
  const before = separators.map(({ attrs }) => toColorIndex(attrs?.colorIndex) || -1);
  const colors = withDistinctNeighbours(before);
  if (colors === before) return;
  for (const [index, node] of separators.entries()) node.attrs = { ...node.attrs, colorIndex: colors[index] };
}
