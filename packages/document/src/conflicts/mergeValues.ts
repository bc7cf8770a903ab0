import { isMapping } from '../blocks/isMapping';
import { mergeLines } from './mergeLines';
import { mergeOrder } from './mergeOrder';

/** Two sides have changed one thing in two ways. */
export class TrueConflict extends Error {}

/** What becomes of such a thing: nothing can be merged, one side holds, or a table keeps both versions of a row. */
export type OnConflict = 'refuse' | 'current' | 'incoming' | 'keepRows';

export function settle<Value>(onConflict: OnConflict, current: Value, incoming: Value): Value {
  if (onConflict === 'current') return current;
  if (onConflict === 'incoming') return incoming;
  throw new TrueConflict();
}

/** What the editor gives a block by itself: it colours all sections anew when two neighbours share a colour. */
export const OWN_NAMES: ReadonlySet<string> = new Set(['uid', 'pluginId', 'pluginVersion', 'colorIndex']);
const QUIET_NAMES = new Set(['importedFrom', 'disabled', 'omitIfUnresolved']);

/** What a value of a block's YAML says, without ids and empty attributes. */
function sayingOf(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(sayingOf);
  if (!isMapping(value)) return value;
  const entries = Object.entries(value)
    .filter(([name, item]) => !OWN_NAMES.has(name) && (item || !QUIET_NAMES.has(name)))
    .map(([name, item]) => [name, sayingOf(item)] as const)
    .filter(([name, item]) => name !== 'attrs' || (isMapping(item) && Object.keys(item).length > 0));
  return Object.fromEntries(entries.sort(([one], [other]) => (one < other ? -1 : 1)));
}

const keyOf = (value: unknown): string => JSON.stringify(sayingOf(value)) ?? '';
const isSame = (one: unknown, other: unknown): boolean => one === other || keyOf(one) === keyOf(other);

type Versions = [base: unknown, current: unknown, incoming: unknown];
type Lists = [base: unknown[], current: unknown[], incoming: unknown[]];

function mergeMappings(versions: Versions, onConflict: OnConflict): Record<string, unknown> {
  const [base, current, incoming] = versions.map((version) => (isMapping(version) ? version : {}));
  const names = new Set([...Object.keys(current ?? {}), ...Object.keys(incoming ?? {})]);
  const merged = [...names].map((name) => {
    const values: Versions = [base?.[name], current?.[name], incoming?.[name]];
    return [name, OWN_NAMES.has(name) ? (values[1] ?? values[2]) : mergeValues(values, onConflict)];
  });
  return Object.fromEntries(merged.filter(([, value]) => value !== undefined));
}

const typeOf = (item: unknown) => (isMapping(item) && typeof item.type === 'string' ? item.type : undefined);

/** Parts of a block that each have a type of their own, such as a request's method and address. */
function byType(list: unknown[]): Map<string, unknown> | undefined {
  const types = new Map(list.map((item) => [typeOf(item) ?? '', item]));
  return types.size === list.length && !types.has('') && !types.has('text') ? types : undefined;
}

function mergeParts(versions: Lists, onConflict: OnConflict): unknown[] | undefined {
  const [base, current, incoming] = versions.map(byType);
  if (!base || !current || !incoming) return undefined;
  const types = new Set([...current.keys(), ...incoming.keys()]);
  return [...types]
    .map((type) => mergeValues([base.get(type), current.get(type), incoming.get(type)], onConflict))
    .filter((part) => part !== undefined);
}

const isRow = (item: unknown): boolean => isMapping(item) && Array.isArray(item.row);
const nameOf = (row: unknown): string => keyOf((row as { row: unknown[] }).row[0]);

function rowsByKey(rows: unknown[]): Map<string, unknown> {
  const seen = new Map<string, number>();
  return new Map(
    rows.map((row) => {
      const key = keyOf(row);
      seen.set(key, (seen.get(key) ?? 0) + 1);
      return [`${seen.get(key)} ${key}`, row];
    }),
  );
}

/** Rows have no ids: a changed row is one that has gone and one that is new. */
function mergeRows(lists: Lists, onConflict: OnConflict): unknown[] {
  const [old, ours, theirs] = lists.map(rowsByKey) as [
    Map<string, unknown>,
    Map<string, unknown>,
    Map<string, unknown>,
  ];
  const namesOfNew = (rows: Map<string, unknown>, others: Map<string, unknown>) =>
    new Set([...rows].flatMap(([key, row]) => (old.has(key) || others.has(key) ? [] : nameOf(row))));
  const [ourNames, theirNames] = [namesOfNew(ours, theirs), namesOfNew(theirs, ours)];
  const withTwoVersions = new Set(
    [...old]
      .filter(([key]) => !ours.has(key) && !theirs.has(key))
      .map(([, row]) => nameOf(row))
      .filter((name) => ourNames.has(name) && theirNames.has(name)),
  );
  const loser =
    onConflict !== 'keepRows' && withTwoVersions.size > 0 ? settle(onConflict, theirs, ours) : undefined;
  return mergeOrder([...old.keys()], [...ours.keys()], [...theirs.keys()])
    .filter((key) => {
      const isShared = ours.has(key) && theirs.has(key);
      return isShared || !loser?.has(key) || !withTwoVersions.has(nameOf(loser.get(key)));
    })
    .map((key) => ours.get(key) ?? theirs.get(key));
}

/**
 * Merges what stands in a block's YAML. Throws a `TrueConflict` where both sides can't be kept.
 */
export function mergeValues(versions: Versions, onConflict: OnConflict = 'refuse'): unknown {
  const [base, current, incoming] = versions;
  if (isSame(current, incoming) || isSame(base, incoming)) return current;
  if (isSame(base, current)) return incoming;
  const lists = versions.map((version) => version ?? []) as Lists;
  if (lists.every(Array.isArray)) {
    if (lists.every((list) => list.every(isRow))) return mergeRows(lists, onConflict);
    const parts = mergeParts(lists, onConflict);
    if (parts) return parts;
  } else if (isMapping(current) && isMapping(incoming)) return mergeMappings(versions, onConflict);
  const texts = versions.filter((version) => typeof version === 'string').map((text) => text.split('\n'));
  const merged = texts.length === 3 && mergeLines(texts as Parameters<typeof mergeLines>[0]);
  if (merged) return merged.join('\n');
  return settle(onConflict, current, incoming);
}
