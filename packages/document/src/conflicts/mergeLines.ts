import { diffSequences } from '../text/diffSequences';
import { readYaml } from '../yaml/readYaml';
import { mergeChange, type Versions } from './mergeChange';

/** The search takes the square of their number. With more, a side has changed everything between its first and last. */
const MOST_CHANGES = 500;

function countAll(items: readonly string[]): Map<string, number> {
  const counts = new Map<string, number>();
  for (const item of items) counts.set(item, (counts.get(item) ?? 0) + 1);
  return counts;
}

/** The place of each line in a later version that still has it. */
function alignLines(base: string[], later: string[]): Map<number, number> {
  const places = new Map<number, number>();
  for (const stretch of diffSequences(base, later, { maxEditLength: MOST_CHANGES }))
    for (let step = 0; step < stretch.baseCount && !stretch.isChanged; step += 1)
      places.set(stretch.base + step, stretch.compare + step);
  return places;
}

/** Of equal lines, nobody knows which one has gone: a search from the end may find another. */
function alignFromEnd(base: string[], later: string[]): Map<number, number> {
  const places = alignLines(base.toReversed(), later.toReversed());
  return new Map([...places].map(([line, place]) => [base.length - 1 - line, later.length - 1 - place]));
}

/** Where all versions can be cut: what each side has changed lies in different parts, and in the same ones either way. */
function findCuts([base, ...sides]: Versions<string[]>): number[][] {
  const alignments = sides.flatMap((side) => [alignLines(base, side), alignFromEnd(base, side)]);
  return [...base.keys()].flatMap((line) => {
    const lasts = alignments.map((places) => (places.get(line - 1) ?? Number.NaN) + 1);
    const [ours = 0, oursToo, theirs = 0, theirsToo] = alignments.map(
      (places, each) => places.get(line) ?? lasts[each],
    );
    const isInside = alignments.some((places, each) => places.get(line) === lasts[each]);
    return isInside && ours === oursToo && theirs === theirsToo ? [[line, ours, theirs]] : [];
  });
}

const isSame = (one: string[], other: string[]) =>
  one.length === other.length && one.every((line, place) => line === other[place]);

const wordsOf = (line: string): string[] => line.match(/[\p{L}\p{N}]+/gu) ?? [];

/**
 * Whether nothing has come back that one side has moved and the other deleted, and nothing stands twice that both have added.
 * What the ancestor has several times says nothing about that, and neither do brackets or new words.
 */
function isComplete(merged: string[], versions: Versions<string[]>): boolean {
  const isKept = (itemsOf: (line: string) => string[], mayAdd: boolean) => {
    const [now, ...counts] = [merged, ...versions].map((lines) => countAll(lines.flatMap(itemsOf)));
    return [...(now ?? [])].every(([item, count]) => {
      const [before = 0, ours = 0, theirs = 0] = counts.map((each) => each.get(item));
      if (before === 0) return mayAdd || count <= Math.max(ours, theirs);
      return before > 1 || count < ours + theirs;
    });
  };
  const lineOf = (line: string) => (wordsOf(line).length > 0 ? [line.trim().replace(/,$/, '')] : []);
  return isKept(lineOf, false) && isKept(wordsOf, true);
}

/** In JSON, which is YAML, too, a key must not stand twice. */
function isBroken(lines: string[]): boolean {
  try {
    readYaml(lines.join('\n'));
    return false;
  } catch {
    return true;
  }
}

/** Merges what both sides have changed in different places; nothing where they have changed the same one. */
export function mergeLines(versions: Versions<string[]>): string[] | undefined {
  const merged: string[][] = [];
  let from = [0, 0, 0];
  for (const ends of [...findCuts(versions), versions.map(({ length }) => length)]) {
    const parts = versions.map((lines, side) => lines.slice(from[side], ends[side]));
    const part = mergeChange(parts as unknown as Versions<string[]>, 'ours', isSame);
    if (part !== mergeChange(parts as unknown as Versions<string[]>, 'theirs', isSame)) return undefined;
    merged.push(part);
    from = ends;
  }
  const lines = merged.flat();
  const isReadable = !isBroken(lines) || versions.slice(1).some(isBroken);
  return isReadable && isComplete(lines, versions) ? lines : undefined;
}
