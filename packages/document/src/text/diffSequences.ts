import { diffArrays } from 'diff';

/** Items that both lists share, or the ones removed and added between two such stretches. */
export interface Stretch {
  isChanged: boolean;
  /** Where it begins in the first list, and how many items it has there. */
  base: number;
  baseCount: number;
  compare: number;
  compareCount: number;
}

/** The places in `[from, to)` of the items that the other list has too. */
function sharedPlaces(items: string[], from: number, to: number, others: string[]): number[] {
  const known = new Set(others);
  const places: number[] = [];
  for (let at = from; at < to; at += 1) if (known.has(items[at] ?? '')) places.push(at);
  return places;
}

/**
 * After `timeout` milliseconds or with more than `maxEditLength` changes among the items that both lists have, all from the first
 * difference to the last counts as removed and added.
 */
export function diffSequences(
  first: string[],
  second: string[],
  limit: { timeout: number } | { maxEditLength: number },
): Stretch[] {
  const stretches: Stretch[] = [];
  let [base, compare] = [0, 0];
  const addShared = (inFirst: number, inSecond: number, count: number) => {
    const [baseCount, compareCount] = [inFirst - base, inSecond - compare];
    if (baseCount + compareCount > 0)
      stretches.push({ isChanged: true, base, baseCount, compare, compareCount });
    const last = stretches.at(-1);
    if (last && !last.isChanged) last.baseCount = last.compareCount += count;
    else if (count > 0)
      stretches.push({
        isChanged: false,
        base: inFirst,
        baseCount: count,
        compare: inSecond,
        compareCount: count,
      });
    [base, compare] = [inFirst + count, inSecond + count];
  };

  const shorter = Math.min(first.length, second.length);
  let [start, end] = [0, 0];
  while (start < shorter && first[start] === second[start]) start += 1;
  while (end < shorter - start && first.at(-1 - end) === second.at(-1 - end)) end += 1;
  addShared(0, 0, start);

  // The search takes the square of the differences' number, and most of them are items that only one list has.
  const inFirst = sharedPlaces(first, start, first.length - end, second);
  const inSecond = sharedPlaces(second, start, second.length - end, first);
  const runs = diffArrays(inFirst, inSecond, {
    ...limit,
    comparator: (one, other) => first[one] === second[other],
  });
  let [one, other] = [0, 0];
  for (const { added, removed, count } of runs ?? []) {
    if (added) other += count;
    else if (removed) one += count;
    else
      for (let step = 0; step < count; step += 1) addShared(inFirst[one++] ?? 0, inSecond[other++] ?? 0, 1);
  }
  addShared(first.length - end, second.length - end, end);
  return stretches;
}
