/**
 * The order of a merged list of keys. What one side has removed is gone, what a side has moved stands where it went, and
 * what a side has added follows what it followed there; `cut` parts the additions at one place into those that go first
 * and those that go last.
 */
export function mergeOrder(
  base: string[],
  current: string[],
  incoming: string[],
  cut: (added: string[]) => number = (added) => added.length,
): string[] {
  const [old, ours, theirs] = [base, current, incoming].map((keys) => new Set(keys)) as [
    Set<string>,
    Set<string>,
    Set<string>,
  ];
  const common = (keys: string[]) => keys.filter((key) => ours.has(key) && theirs.has(key));
  const known = (keys: string[]) =>
    common(keys)
      .filter((key) => old.has(key))
      .join('\n');
  const hasMoved = known(current) !== known(base);
  const backbone = common(hasMoved ? current : incoming);

  /** By the kept key that each follows, and then by the removed one behind that. */
  const additions = new Map<string, Map<number, [string[], string[]]>>();
  const places = new Map(base.map((key, index) => [key, index]));
  for (const [side, keys] of [current, incoming].entries()) {
    let [place, removed] = ['', -1];
    for (const key of keys) {
      if (ours.has(key) && theirs.has(key)) [place, removed] = [key, -1];
      else if (old.has(key)) removed = places.get(key) ?? -1;
      else {
        const runs = additions.get(place) ?? new Map<number, [string[], string[]]>();
        const run = runs.get(removed) ?? [[], []];
        run[side]?.push(key);
        additions.set(place, runs.set(removed, run));
      }
    }
  }
  const addedAfter = (place: string) =>
    [...(additions.get(place) ?? [])]
      .sort(([one], [other]) => one - other)
      .flatMap(([, run]) => [
        ...run.flatMap((keys) => keys.slice(0, cut(keys))),
        ...run.flatMap((keys) => keys.slice(cut(keys))),
      ]);
  return ['', ...backbone].flatMap((place) => [...(place ? [place] : []), ...addedAfter(place)]);
}
