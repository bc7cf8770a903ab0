import { mapVersions, type Versions } from './mergeChange';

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

function onlyOnce(lines: readonly string[]): string[] {
  const counts = countAll(lines);
  return lines.filter((line) => counts.get(line) === 1);
}

const isSame = (one: string[], other: string[]) =>
  one.length === other.length && one.every((line, place) => line === other[place]);

/** Each word must stand there as often as both changes say: one that a side has moved and the other deleted would come back. */
function isComplete(merged: string[], versions: Versions<string[]>): boolean {
  const [now, ...counts] = [merged, ...versions].map((lines) =>
    countAll(lines.join('\n').match(/[\p{L}\p{N}]+/gu) ?? []),
  ) as [Map<string, number>, ...Map<string, number>[]];
  return [...new Set(counts.flatMap((each) => [...each.keys()]))].every((word) => {
    const [before = 0, mine = 0, others = 0] = counts.map((each) => each.get(word) ?? 0);
    return (now.get(word) ?? 0) === (mine === others ? mine : mine + others - before);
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
  const [base, current, incoming] = mapVersions(versions, onlyOnce);
  const shared = findCommon(findCommon(base, current), incoming);
  const merged: string[] = [];
  const from = [0, 0, 0];
  for (const anchor of [...shared, undefined]) {
    const [old, ours, theirs] = versions.map((lines, side) => {
      const start = from[side];
      const end = anchor === undefined ? lines.length : lines.indexOf(anchor, start);
      from[side] = end + 1;
      return lines.slice(start, end);
    }) as unknown as Versions<string[]>;
    if (isSame(ours, theirs) || isSame(old, theirs)) merged.push(...ours);
    else if (isSame(old, ours)) merged.push(...theirs);
    else return undefined;
    if (anchor !== undefined) merged.push(anchor);
  }
  const isSound = isComplete(merged, versions) && (isJson(merged) || !versions.slice(1).every(isJson));
  return isSound ? merged : undefined;
}
