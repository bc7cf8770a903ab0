import { diffSequences, type Stretch } from '../text/diffSequences';
import { readYaml } from '../yaml/readYaml';
import type { Versions } from './mergeChange';

/** The search takes the square of their number. With more, a side has changed everything between its first and last. */
const MOST_CHANGES = 500;

/** The longest list of keys that stand on both sides in the same order. */
export function findCommon(current: readonly string[], incoming: readonly string[]): string[] {
  const places = new Map(incoming.map((key, place) => [key, place]));
  const ends: { key: string; place: number; before?: (typeof ends)[number] | undefined }[] = [];
  for (const key of current) {
    const place = places.get(key);
    if (place === undefined) continue;
    let [low, high] = [0, ends.length];
    while (low < high) {
      const middle = (low + high) >> 1;
      if ((ends[middle]?.place ?? 0) < place) low = middle + 1;
      else high = middle;
    }
    ends[low] = { key, place, before: ends[low - 1] };
  }
  const common: string[] = [];
  for (let end = ends.at(-1); end; end = end.before) common.push(end.key);
  return common.reverse();
}

function countAll(items: readonly string[]): Map<string, number> {
  const counts = new Map<string, number>();
  for (const item of items) counts.set(item, (counts.get(item) ?? 0) + 1);
  return counts;
}

/** How far a change can slide without another result: of equal lines, nobody knows which one has gone. */
function countSlide(changed: string[], beside: string[]): number {
  if (changed.length === 0) return 0;
  const end = beside.findIndex((line, place) => line !== (changed[place] ?? beside[place - changed.length]));
  return end < 0 ? beside.length : end;
}

/** Places of the ancestor, and where they are in a later version. At an edge, that has changed just before or behind. */
type Cuts = Map<number, { place: number; isEdge: boolean }>;

/** None lies where a change may as well stand: another one there could get into the wrong part. */
function findCuts(base: string[], later: string[]): Cuts {
  const stretches = diffSequences(base, later, { maxEditLength: MOST_CHANGES });
  const oldLines = (stretch?: Stretch) =>
    stretch ? base.slice(stretch.base, stretch.base + stretch.baseCount) : [];
  const slides = stretches.map((stretch, index) => {
    const removed = oldLines(stretch);
    const added = later.slice(stretch.compare, stretch.compare + stretch.compareCount);
    if (!stretch.isChanged || (removed.length > 0 && added.length > 0)) return { up: 0, down: 0 };
    const changed = [...removed, ...added];
    return {
      up: countSlide(changed.toReversed(), oldLines(stretches[index - 1]).reverse()),
      down: countSlide(changed, oldLines(stretches[index + 1])),
    };
  });
  const cuts: Cuts = new Map();
  for (const [index, { isChanged, base: start, baseCount, compare }] of stretches.entries()) {
    if (isChanged) continue;
    const [before, after] = [slides[index - 1], slides[index + 1]];
    for (let step = before?.down ?? 0; step <= baseCount - (after?.up ?? 0); step += 1) {
      const isEdge = (step === 0 && before?.up === 0) || (step === baseCount && after?.down === 0);
      cuts.set(start + step, { place: compare + step, isEdge });
    }
  }
  return cuts;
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
  const [base, ...sides] = versions;
  const cuts = sides.map((side) => findCuts(base, side));
  const merged: string[][] = [];
  let from = [0, 0, 0];
  for (let at = 0; at <= base.length; at += 1) {
    const here = cuts.map((each) => each.get(at));
    const isEnd = at === base.length;
    if (!isEnd && (here.includes(undefined) || here.every((cut) => cut?.isEdge))) continue;
    const ends = isEnd ? versions.map(({ length }) => length) : [at, ...here.map((cut) => cut?.place ?? 0)];
    const [old, ours, theirs] = versions.map((lines, side) =>
      lines.slice(from[side], ends[side]),
    ) as unknown as Versions<string[]>;
    if (isSame(ours, theirs) || isSame(old, theirs)) merged.push(ours);
    else if (isSame(old, ours)) merged.push(theirs);
    else return undefined;
    from = ends;
  }
  const lines = merged.flat();
  const isReadable = !isBroken(lines) || sides.some(isBroken);
  return isReadable && isComplete(lines, versions) ? lines : undefined;
}
