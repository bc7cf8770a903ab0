import { diffSequences, type Stretch } from '../text/diffSequences';
import type { Versions } from './mergeChange';

const MOST_CHANGES = 1000;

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

/** Where a later version can be cut. At an edge, it has changed just before or behind. */
type Cuts = Map<number, { place: number; isEdge: boolean }>;

/** By places of the ancestor. None lies where a change may as well stand. */
function findCuts(base: string[], later: string[]): Cuts {
  const stretches = diffSequences(base, later, { maxEditLength: MOST_CHANGES });
  /** What was only added or only removed. */
  const sliding = (stretch: Stretch | undefined): string[] =>
    !stretch || (stretch.baseCount > 0 && stretch.compareCount > 0)
      ? []
      : [
          ...base.slice(stretch.base, stretch.base + stretch.baseCount),
          ...later.slice(stretch.compare, stretch.compare + stretch.compareCount),
        ];
  const cuts: Cuts = new Map();
  for (const [index, { isChanged, base: start, baseCount, compare }] of stretches.entries()) {
    if (isChanged) continue;
    const lines = base.slice(start, start + baseCount);
    const [before, after] = [stretches[index - 1], stretches[index + 1]];
    const first = countSlide(sliding(before), lines);
    const last = baseCount - countSlide(sliding(after).reverse(), lines.toReversed());
    for (let step = first; step <= last; step += 1) {
      const isEdge = Boolean((step === 0 && before) || (step === baseCount && after));
      cuts.set(start + step, { place: compare + step, isEdge });
    }
  }
  return cuts;
}

const isSame = (one: string[], other: string[]) =>
  one.length === other.length && one.every((line, place) => line === other[place]);

/**
 * Each word must stand there as often as both changes say: a line that one side has moved and the other deleted would come back.
 * What the ancestor has several times says nothing about that.
 */
function isComplete(merged: string[], versions: Versions<string[]>): boolean {
  const [now, before, ...sides] = [merged, ...versions].map((lines) =>
    countAll(lines.join('\n').match(/[\p{L}\p{N}]+/gu) ?? []),
  ) as [Map<string, number>, Map<string, number>, ...Map<string, number>[]];
  return [...before].every(([word, count]) => {
    const [mine = 0, others = 0] = sides.map((side) => side.get(word) ?? 0);
    const left = now.get(word) ?? 0;
    return count > 1 || left === mine + others - 1 || (mine === others && left === mine);
  });
}

function isJson(lines: string[]): boolean {
  try {
    JSON.parse(lines.join('\n'));
    return true;
  } catch {
    return false;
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
  const isSound = isComplete(lines, versions) && (isJson(lines) || !versions.slice(1).every(isJson));
  return isSound ? lines : undefined;
}
