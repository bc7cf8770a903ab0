import { addTo } from './addTo';

/** How two items were found to be versions of each other. */
export type How = 'id' | 'same' | 'alike' | 'place' | 'guess';
export type Lists<Item> = readonly [before: readonly Item[], after: readonly Item[]];

interface Score<Item> {
  before: Item;
  after: Item;
  score: number;
  how: How;
}

const placesOf = <Item>(items: readonly Item[]) => new Map(items.map((item, place) => [item, place]));

function groupBy<Item>(items: readonly Item[], keyOf: (item: Item) => unknown): Map<unknown, Item[]> {
  const groups = new Map<unknown, Item[]>();
  for (const item of items) {
    const key = keyOf(item);
    if (key !== undefined) addTo(groups, key, item);
  }
  return groups;
}

/** Which items of a list are later versions of which in an older one. Each is paired once, so the surest way goes first. */
export class Pairs<Item> {
  readonly oldOf = new Map<Item, Item>();
  readonly newOf = new Map<Item, Item>();
  readonly how = new Map<Item, How>();

  constructor(readonly mayPair: (before: Item, after: Item, how: How) => boolean = () => true) {}

  private add(how: How, before: Item, after: Item | undefined): void {
    if (after === undefined) return;
    if (this.newOf.has(before) || this.oldOf.has(after) || !this.mayPair(before, after, how)) return;
    this.oldOf.set(after, before);
    this.newOf.set(before, after);
    this.how.set(after, how);
  }

  remove(after: Item): void {
    this.newOf.delete(this.oldOf.get(after) as Item);
    this.oldOf.delete(after);
  }

  free([before, after]: Lists<Item>): [before: Item[], after: Item[]] {
    return [before.filter((item) => !this.newOf.has(item)), after.filter((item) => !this.oldOf.has(item))];
  }

  /** Pairs what has the same key; with `isUnique`, only what alone has it on either side. */
  addByKey(how: How, lists: Lists<Item>, keyOf: (item: Item) => unknown, isUnique = true): void {
    const [before, after] = this.free(lists);
    const news = groupBy(after, keyOf);
    for (const [key, olds] of groupBy(before, keyOf)) {
      const found = news.get(key) ?? [];
      if (!isUnique || (olds.length === 1 && found.length === 1))
        for (const [place, old] of olds.entries()) this.add(how, old, found[place]);
    }
  }

  /** Pairs what is the same behind a pair. */
  addBeside([before, after]: Lists<Item>, isSame: (before: Item, after: Item) => boolean): void {
    const places = placesOf(before);
    for (const [place, item] of after.entries()) {
      const last = place === 0 ? -1 : places.get(this.oldOf.get(after[place - 1] as Item) as Item);
      const old = last === undefined ? undefined : before[last + 1];
      if (old !== undefined && isSame(old, item)) this.add('same', old, item);
    }
  }

  /** Pairs what stands between two pairs, if it is equally much in both lists. */
  addByPlace([before, after]: Lists<Item>): void {
    const places = placesOf(before);
    const oldPlace = (place: number) =>
      places.get(this.oldOf.get(after[place] as Item) as Item) ?? Number.NaN;
    const pairedPlaces = [...after.keys()].filter((place) => this.oldOf.has(after[place] as Item));
    let [last, lastOld] = [-1, -1];
    for (const next of [...pairedPlaces, after.length]) {
      const nextOld = next === after.length ? before.length : oldPlace(next);
      const olds = before.slice(lastOld + 1, nextOld);
      if (nextOld - lastOld === next - last && olds.every((old) => !this.newOf.has(old)))
        for (const [step, old] of olds.entries()) this.add('place', old, after[last + 1 + step]);
      [last, lastOld] = [next, nextOld];
    }
  }

  /** Pairs the highest scores first. */
  addByScore(scores: Score<Item>[]): void {
    for (const { how, before, after } of scores.toSorted((one, other) => other.score - one.score))
      this.add(how, before, after);
  }
}
