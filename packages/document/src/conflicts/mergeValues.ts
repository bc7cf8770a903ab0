/*
 * Merges three versions of one value as deeply as their shapes allow. `mergeValues` chooses the
 * way: mappings go name by name, lists by rows or by typed parts, texts line by line, and what
 * fits none of these goes to `mergeChange` as a whole. Mappings and typed parts lead back to
 * `mergeValues` for what they hold, while a row is settled in one piece.
 */
import { isMapping } from '../blocks/isMapping';
import { isQuiet, meaningOf, savedNames } from './meaningOf';
import { mapVersions, mergeChange, type Versions, type Winner } from './mergeChange';
import { mergeLines } from './mergeLines';
import { mergeOrder } from './mergeOrder';
import { Pairs } from './Pairs';

const isSame = (one: unknown, other: unknown): boolean =>
  one === other || meaningOf(one) === meaningOf(other);

type Keyed<Value = unknown> = ReadonlyMap<string, Value>;

/** Merges things that have names: each by itself, and their order. */
export function mergeKeyed<Value>(
  versions: Versions<Keyed<Value>>,
  winner: Winner,
  merge: (values: Versions<Value | undefined>, name: string) => Value | undefined,
): Map<string, Value> {
  const merged = new Map<string, Value>();
  for (const name of new Set(versions.flatMap((version) => [...version.keys()]))) {
    const value = merge(
      mapVersions(versions, (version) => version.get(name)),
      name,
    );
    if (value !== undefined) merged.set(name, value);
  }
  // Names that were merged away have to go before the order is worked out, or they would come back
  // without a value.
  const names = mapVersions(versions, (version) => [...version.keys()].filter((name) => merged.has(name)));
  return new Map(mergeOrder(names, winner).map((name) => [name, merged.get(name) as Value]));
}

function mergeMappings(versions: Versions<unknown>, winner: Winner): Record<string, unknown> | undefined {
  const entries = mapVersions(versions, (version) => new Map(Object.entries(version ?? {})));
  // Order and values have separate winners: the names stand as ours has them, even where `winner`
  // lets theirs decide about a value.
  const merged = mergeKeyed(entries, 'ours', (values, name) => {
    if (savedNames.includes(name)) return mergeChange(values, 'ours') ?? values[0];
    // A quiet value counts as unsaid, so it can't stand against what the other side says. If
    // nothing comes of that, the next line decides between the values as they are.
    const said = mapVersions(values, (value) => (isQuiet(name, value) ? undefined : value));
    return mergeValues(said, winner) ?? mergeChange(values, winner, isSame);
  });
  // An empty result means no mapping at all, unless ours and theirs both have one.
  return merged.size > 0 || (versions[1] && versions[2]) ? Object.fromEntries(merged) : undefined;
}

/** Parts of a block that each have a type of their own, such as a request's method and address. */
function byType(list: unknown): Keyed | undefined {
  if (!Array.isArray(list)) return undefined;
  const types = new Map(list.map((item) => [isMapping(item) ? String(item.type) : 'text', item]));
  // Two parts of one type share a key, so a list of two paragraphs gives one key for two items and
  // isn't merged by type.
  return types.size === list.length && !types.has('text') ? types : undefined;
}

interface Row {
  cells: unknown[];
  value: unknown;
}

function rowsOf(list: unknown): Row[] | undefined {
  if (!Array.isArray(list)) return undefined;
  const rows = list.flatMap((value) => {
    const cells = isMapping(value) && (value.type === 'tableRow' ? value.content : value.row);
    return Array.isArray(cells) ? { value, cells } : [];
  });
  return rows.length === list.length ? rows : undefined;
}

/** Rows have no ids. A row is one thing, whatever cell of it has changed. */
function nameRows(versions: Versions<Row[]>): Versions<Keyed> {
  const cell = (place: number) => (row: Row) => meaningOf(row.cells[place]);
  const [base, ...sides] = versions;
  const names = new Map(base.map((row, place) => [row, `${place}`]));
  for (const side of sides) {
    const pairs = new Pairs<Row>();
    for (const key of [(row: Row) => meaningOf(row.value), cell(0), cell(1)])
      pairs.addByKey('same', [base, side], key);
    pairs.addByPlace([base, side]);
    for (const [after, before] of pairs.oldOf) names.set(after, names.get(before) ?? '');
  }
  const [mine, others] = sides.map((side) => side.filter((row) => !names.has(row))) as [Row[], Row[]];
  const twins = new Pairs<Row>();
  twins.addByKey('same', [mine, others], cell(0), false);
  // Ours come first, so that a twin in theirs finds a name to take over. Otherwise the size of the
  // map is a new name, as it grows with each row: a base row that both sides still have makes
  // three entries, and the next new row is called 3.
  for (const row of [...mine, ...others])
    names.set(row, names.get(twins.oldOf.get(row) as Row) ?? `${names.size}`);
  return mapVersions(versions, (rows) => new Map(rows.map((row) => [names.get(row) ?? '', row.value])));
}

/** Merges what stands in a block's YAML. */
export function mergeValues(versions: Versions<unknown>, winner: Winner): unknown {
  const present = versions.filter((version) => version !== undefined);
  if (present.every(isMapping)) return mergeMappings(versions, winner);
  // Lists and texts need all three versions. If one is missing, there is nothing to compare piece
  // by piece, and the value is settled as a whole.
  if (present.length === 3) {
    const rows = mapVersions(versions, rowsOf);
    const areRows = rows.every(Boolean);
    const parts = areRows ? nameRows(rows as Versions<Row[]>) : mapVersions(versions, byType);
    const merge = (values: Versions<unknown>) =>
      areRows ? mergeChange(values, winner, isSame) : mergeValues(values, winner);
    if (parts.every(Boolean)) return [...mergeKeyed(parts as Versions<Keyed>, winner, merge).values()];
    const merged =
      present.every((version) => typeof version === 'string') &&
      mergeLines(mapVersions(versions as Versions<string>, (text) => text.split('\n')));
    if (merged) return merged.join('\n');
  }
  return mergeChange(versions, winner, isSame);
}
