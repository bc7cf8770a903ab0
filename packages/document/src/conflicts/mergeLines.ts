/** The longest list of keys that stand on both sides in the same order. */
export function findCommon(current: readonly string[], incoming: readonly string[]): Set<string> {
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
  const common = new Set<string>();
  for (let end = ends.at(-1); end; end = end.before) common.add(end.key);
  return common;
}

function onlyOnce(lines: readonly string[]): string[] {
  const counts = new Map<string, number>();
  for (const line of lines) counts.set(line, (counts.get(line) ?? 0) + 1);
  return lines.filter((line) => counts.get(line) === 1);
}

const isSame = (one: string[], other: string[]) =>
  one.length === other.length && one.every((line, place) => line === other[place]);

type Sides = [base: string[], current: string[], incoming: string[]];

/** Merges what both sides have changed in different places; nothing where they have changed the same one. */
export function mergeLines(sides: Sides): string[] | undefined {
  const [base, current, incoming] = sides.map(onlyOnce) as Sides;
  const shared = findCommon([...findCommon(base, current)].reverse(), incoming);
  const merged: string[] = [];
  const from = [0, 0, 0];
  for (const anchor of [...[...shared].reverse(), undefined]) {
    const [old, ours, theirs] = sides.map((lines, side) => {
      const start = from[side];
      const end = anchor === undefined ? lines.length : lines.indexOf(anchor, start);
      from[side] = end + 1;
      return lines.slice(start, end);
    }) as Sides;
    if (isSame(ours, theirs) || isSame(old, theirs)) merged.push(...ours);
    else if (isSame(old, ours)) merged.push(...theirs);
    else return undefined;
    if (anchor !== undefined) merged.push(anchor);
  }
  return merged;
}
