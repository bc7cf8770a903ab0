import { addTo } from './addTo';
import type { Lists } from './Pairs';

/** What an item says or has, and how much it tells if another version has the same. */
export type Traits = ReadonlyMap<string, number>;

/** What more items have tells next to nothing, and each two of them would be compared. */
const MOST_HOLDERS = 50;

function holdersOf<Item>(items: readonly Item[], traitsOf: (item: Item) => Traits) {
  const holders = new Map<string, [item: Item, weight: number][]>();
  for (const item of items)
    for (const [trait, weight] of traitsOf(item)) addTo(holders, trait, [item, weight]);
  return holders;
}

/** Adds up what each two items have in common. The fewer others have it, the more it tells. */
export function scorePairs<Item>(
  [olds, news]: Lists<Item>,
  traitsOf: (item: Item) => Traits,
): { before: Item; after: Item; score: number }[] {
  const scores = new Map(olds.map((before) => [before, new Map<Item, number>()]));
  const later = holdersOf(news, traitsOf);
  for (const [trait, earlier] of holdersOf(olds, traitsOf)) {
    const found = later.get(trait) ?? [];
    const count = Math.max(earlier.length, found.length);
    if (count > MOST_HOLDERS) continue;
    for (const [before, weight] of earlier) {
      const own = scores.get(before);
      for (const [after, other] of found)
        own?.set(after, (own.get(after) ?? 0) + Math.min(weight, other) / count);
    }
  }
  return [...scores].flatMap(([before, own]) => [...own].map(([after, score]) => ({ before, after, score })));
}
