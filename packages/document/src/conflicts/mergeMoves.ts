import { findCommon } from './mergeLines';

function moveBehind(list: string[], key: string, previous: string | undefined): void {
  if (list.includes(key)) list.splice(list.indexOf(key), 1);
  list.splice(previous === undefined ? 0 : list.indexOf(previous) + 1, 0, key);
}

/**
 * Brings each piece of a merged order into the section where its author has put it, and takes over the sections that only
 * the incoming side has moved: where both have moved some, the order is the current side's.
 */
export function mergeMoves(
  order: string[],
  [old, current, incoming]: readonly [string[], string[], string[]],
  isSeparator: (key: string) => boolean,
): string[] {
  const sectionsIn = (keys: string[]) => {
    let section = '';
    return new Map(
      keys.map((key) => {
        if (isSeparator(key)) section = key;
        return [key, section];
      }),
    );
  };
  const [before, ours, theirs] = [sectionsIn(old), sectionsIn(current), sectionsIn(incoming)];
  const placed = sectionsIn(order);
  const sections = new Map<string, string[]>([['', []]]);
  for (const section of placed.values()) sections.set(section, []);
  for (const [key, section] of placed) sections.get(section)?.push(key);

  for (const [key, section] of placed) {
    const isOurs = ours.has(key) && (!theirs.has(key) || ours.get(key) !== before.get(key));
    const sides = [
      { keys: current, wanted: ours.get(key) ?? section },
      { keys: incoming, wanted: theirs.get(key) ?? section },
    ];
    // The other side may have deleted the section where it went.
    const side = (isOurs ? sides : sides.reverse()).find(({ wanted }) => sections.has(wanted));
    if (isSeparator(key) || !side || side.wanted === section) continue;
    const [source = [], target = []] = [sections.get(section), sections.get(side.wanted)];
    source.splice(source.indexOf(key), 1);
    const previous = side.keys.slice(0, side.keys.indexOf(key)).findLast((other) => target.includes(other));
    moveBehind(target, key, previous);
  }

  const list = [...sections.keys()];
  const shared = old.filter((key) => isSeparator(key) && ours.has(key) && theirs.has(key));
  const [ourOrder, theirOrder] = [findCommon(shared, current), findCommon(shared, incoming)];
  const separators = incoming.filter((key) => sections.has(key));
  for (const [place, key] of separators.entries()) {
    const isMovedByThem = ourOrder.has(key) && !theirOrder.has(key);
    if (isMovedByThem) moveBehind(list, key, separators[place - 1] ?? '');
  }
  return list.flatMap((section) => sections.get(section) ?? []);
}
