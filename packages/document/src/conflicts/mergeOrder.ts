import { addTo } from './addTo';
import { mapVersions, mergeChange, type Versions, type Winner } from './mergeChange';

/** Each two are compared. */
const MOST_COMPARED = 1000;

/**
 * Of each two keys, the side that has changed their order counts. Where that leads round in a circle, the winner's order
 * holds.
 */
function orderShared(versions: Versions<string[]>, winner: Winner): string[] {
  const changeFor = (side: Winner) =>
    mergeChange(versions, side, (one, other) => one.join('\n') === other.join('\n'));
  const winning = changeFor(winner);
  if (changeFor('ours') === changeFor('theirs') || winning.length > MOST_COMPARED) return winning;
  const places = mapVersions(versions, (keys) => new Map(keys.map((key, place) => [key, place])));
  const isBefore = (one: string, other: string) =>
    mergeChange(
      mapVersions(places, (place) => {
        const [first, second] = [place.get(one), place.get(other)];
        return first === undefined || second === undefined ? undefined : first < second;
      }),
      winner,
    );
  const wins = new Map(winning.map((key) => [key, winning.filter((other) => isBefore(key, other)).length]));
  const winsOf = (key: string) => wins.get(key) ?? 0;
  const groups: Set<string>[] = [new Set()];
  let [count, missing] = [0, 0];
  for (const key of winning.toSorted((one, other) => winsOf(other) - winsOf(one))) {
    groups.at(-1)?.add(key);
    count += 1;
    missing += winning.length - count - winsOf(key);
    // All so far stand before all that follow.
    if (missing === 0) groups.push(new Set());
  }
  return groups.flatMap((group) => winning.filter((key) => group.has(key)));
}

/**
 * The order of what is left after a merge. What only one side has here follows what it follows there, ours first. Where both
 * sides have something at one place that `isAsked` names, only the winner's stays.
 */
export function mergeOrder(
  versions: Versions<string[]>,
  winner: Winner,
  isAsked: (key: string) => boolean = () => false,
): string[] {
  const [, ours, theirs] = mapVersions(versions, (keys) => new Set(keys));
  const isShared = (key: string) => ours.has(key) && theirs.has(key);
  const followersIn = (keys: string[]) => {
    const followers = new Map<string, string[]>();
    let last = '';
    for (const key of keys) {
      if (isShared(key)) last = key;
      else addTo(followers, last, key);
    }
    return followers;
  };
  const [mine, others] = [followersIn(versions[1]), followersIn(versions[2])];
  const shared = orderShared(
    mapVersions(versions, (keys) => keys.filter(isShared)),
    winner,
  );
  return ['', ...shared].flatMap((key) => {
    const runs = [mine.get(key) ?? [], others.get(key) ?? []];
    const isExclusive = runs.every((run) => run.some(isAsked));
    const loser = winner === 'ours' ? runs[1] : runs[0];
    const kept = runs.flatMap((run) =>
      isExclusive && run === loser ? run.filter((one) => !isAsked(one)) : run,
    );
    return key ? [key, ...kept] : kept;
  });
}
