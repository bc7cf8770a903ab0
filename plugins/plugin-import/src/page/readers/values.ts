// A source is a stranger's data: anything may stand anywhere.
import { aroundReferences, isRecord, messageOf } from '@pelmor/sdk';
import type { Body, Folder, Item, Row, SourceRequest } from '../Collection';
import { withIntegers } from './parseSource';
import { withoutHtml } from './withoutHtml';

export type Fields = Record<string, unknown>;

export const isFields = isRecord;
export const fieldsOf = (value: unknown): Fields => (isFields(value) ? value : {});
export const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);
export const recordsOf = (value: unknown): Fields[] => listOf(value).filter(isFields);
export const entriesOf = (value: unknown): [string, unknown][] => Object.entries(fieldsOf(value));

export const at = (value: unknown, ...path: string[]): unknown =>
  path.reduce((inner, key) => (isFields(inner) && Object.hasOwn(inner, key) ? inner[key] : undefined), value);

export const textOf = (value: unknown): string =>
  withIntegers(typeof value === 'object' && value !== null ? JSON.stringify(value) : String(value ?? ''));

/** A text, or a record that holds it beside its type. */
export const proseOf = (value: unknown): string => textOf(isFields(value) ? value.content : value);

export const lookUp = <Value>(table: Record<string, Value>, key: string): Value | undefined =>
  Object.hasOwn(table, key) ? table[key] : undefined;

export const rowOf = (entry: Fields): Row => ({
  key: textOf(entry.key ?? entry.name),
  value: textOf(entry.value),
  isOff: entry.disabled === true || entry.enabled === false,
  isSecret: entry.secret === true || entry.type === 'secret',
});

/** One line of markdown. */
export const described = (label: string, description: string): string =>
  [
    label,
    withoutHtml(description)
      .replace(/\\\n|\s+/g, ' ')
      .trim(),
  ]
    .filter(Boolean)
    .join(': ');

/** What the source says of its rows, by their place. A table has no room for it. */
export const parameterLists = (rows: Fields): Item['lists'] => [
  {
    title: 'Parameters',
    entries: Object.entries(rows).flatMap(([place, list]) =>
      recordsOf(list).flatMap((entry) => {
        const description = proseOf(entry.description);
        return description.trim() ? described(`${rowOf(entry).key} (${place})`, description) : [];
      }),
    ),
  },
];

export const rowsOf = (value: unknown): Row[] => recordsOf(value).map(rowOf);

/** A field of a multipart form gives one row for each of its files. */
export function formRows(value: unknown, filesKey: string, notes: string[] = []): Row[] {
  if (recordsOf(value).some(({ contentType }) => contentType))
    notes.push("The content types of the form's fields were left out.");
  return recordsOf(value).flatMap((entry) => {
    if (entry.type !== 'file') return rowOf(entry);
    const paths = [entry[filesKey]].flat();
    return (paths.length ? paths : ['']).map((path) => ({
      ...rowOf(entry),
      value: textOf(path),
      isFile: true,
    }));
  });
}

export function graphqlBody({ query, variables, operationName }: Fields): Body {
  const values = isFields(variables) ? JSON.stringify(variables, null, 2) : textOf(variables);
  // The block names no operation, which a query of several needs.
  const needsName = operationName && textOf(query).match(/^\s*(query|mutation|subscription)\b/gm)?.[1];
  if (!needsName) return { kind: 'graphql', query: textOf(query), variables: values };
  const text = `{"operationName": ${JSON.stringify(operationName)}, "query": ${JSON.stringify(query)}, "variables": ${values.trim() || '{}'}}`;
  return { kind: 'text', text, contentType: 'application/json' };
}

/** `{ user: { name } }` gives the variable `user.name`. */
export const nestedRows = (values: unknown, prefix = ''): Row[] =>
  entriesOf(values).flatMap(([key, value]) =>
    isFields(value) ? nestedRows(value, `${prefix}${key}.`) : { key: prefix + key, value: textOf(value) },
  );

/** Tables encode what they hold, so what the source has encoded already is decoded first. */
export const decoded = (text: string): string =>
  aroundReferences(text, (piece) => {
    try {
      return decodeURIComponent(piece);
    } catch {
      return piece;
    }
  });

export const decodedRow = (row: Row): Row => ({ ...row, key: decoded(row.key), value: decoded(row.value) });

/** Turns each segment `:id` into `{id}` with a row. */
export function withPathValues(address: string, rows: Row[]): Pick<SourceRequest, 'url' | 'pathValues'> {
  const pathValues: Row[] = [];
  const url = address.replace(/^[^?#]*/, (path) =>
    path.replace(/(?<=\/):([A-Za-z_][\w-]*)/g, (_, key: string) => {
      const value = rows.find((row) => row.key === key)?.value ?? '';
      // A row would encode the slash.
      if (value.includes('/')) return value;
      pathValues.push({ key, value: decoded(value) });
      return `{${key}}`;
    }),
  );
  return { url, pathValues };
}

/** Letters, digits and `_`, cut after a word where that leaves one. */
export function variableName(text: string, longest: number): string {
  const name = text
    .replace(/[^\p{L}\p{M}\p{N}]+/gu, '_')
    .replace(/^_|_$/g, '')
    .toLowerCase();
  const some = `^.{1,${longest}}`;
  return new RegExp(`${some}(?=_|$)|${some}`, 'u').exec(name)?.[0] ?? 'value';
}

export const scriptsOf = (codes: Fields): Folder['scripts'] =>
  Object.entries(codes).map(([when, code]) => ({ when, code: textOf(code) }));

export const noteIf = (condition: unknown, note: string): string[] => (condition ? [note] : []);

export const savedResponses = (list: unknown): string[] =>
  noteIf(listOf(list).length, 'Saved responses were left out.');

/** A folder's items; one that can't be read becomes a note, and the rest goes on. */
export function readItems<Entry>(
  entries: readonly Entry[],
  notes: string[],
  read: (entry: Entry) => Folder | SourceRequest,
): Folder['items'] {
  return entries.flatMap((entry, index) => {
    try {
      return read(entry);
    } catch (failure) {
      const name = textOf(at(entry, 'name') ?? at(entry, 'info', 'name'));
      notes.push(`${name ? `"${name}"` : `Item ${index + 1}`} was left out: ${messageOf(failure)}`);
      return [];
    }
  });
}

export const sortedBy = <Entry>(entries: Entry[], position: (entry: Entry) => unknown): Entry[] =>
  entries.toSorted((left, right) => Number(position(left) ?? 0) - Number(position(right) ?? 0));
