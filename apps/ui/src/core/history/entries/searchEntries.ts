/*
 * Tests history entries against a typed query and names the hidden parts of a closed card where it
 * was found. The query becomes one case-insensitive pattern with its special characters escaped,
 * so it matches literally. The address, method, status, file path and attachments are tried first,
 * then the headers and bodies in `hiddenPlaces`, which also supplies the chips. Fields come
 * through `summariesOf`, so a malformed entry doesn't break the search.
 */
import type { HeaderEntry, HistoryEntry } from '@pelmor/contract';
import { summariesOf } from './summariesOf';

/** Ignores letter case without a lower-case copy of every body. */
export const patternOf = (query: string, flags = ''): RegExp =>
  new RegExp(query.replace(/[.*+?^${}()|[\]\\]/g, '\\$&'), `i${flags}`);

const inRows = (pattern: RegExp, rows: HeaderEntry[]) =>
  rows.some(({ key, value }) => pattern.test(key) || pattern.test(value));

/**
 * Keeps the compact text by entry, so a body is parsed once however often the query changes. An
 * empty result is kept too.
 */
const compactBodies = new WeakMap<HistoryEntry, string>();

/** As typed, or as JSON without its spaces. */
function inRequestBody(pattern: RegExp, entry: HistoryEntry): boolean {
  const { body } = summariesOf(entry).request;
  if (!body) return false;
  if (pattern.test(body)) return true;
  // The body `{ "A": 1 }` is kept as `{"A":1}`, which the query `"a":1` then finds.
  if (!compactBodies.has(entry)) compactBodies.set(entry, compactJson(body));
  return pattern.test(compactBodies.get(entry) ?? '');
}

/** Empty where there is nothing to take out. */
function compactJson(body: string): string {
  try {
    return /^\s*[[{]/.test(body) && /\s/.test(body) ? JSON.stringify(JSON.parse(body)) : '';
  } catch {
    return '';
  }
}

const hiddenPlaces: [chip: string, holds: (pattern: RegExp, entry: HistoryEntry) => boolean][] = [
  ['in req headers', (pattern, entry) => inRows(pattern, summariesOf(entry).request.headers)],
  ['in req body', inRequestBody],
  ['in res headers', (pattern, entry) => inRows(pattern, summariesOf(entry).response.headers)],
  ['in response', (pattern, entry) => pattern.test(summariesOf(entry).response.body ?? '')],
];

/** Where a closed card has matches that it doesn't show. */
export const searchChips = (entry: HistoryEntry, query: string): string[] =>
  query ? hiddenPlaces.filter(([, holds]) => holds(patternOf(query), entry)).map(([chip]) => chip) : [];

/**
 * The pattern must not have the `g` or `y` flag: `test` would then carry its position from one
 * text into the next.
 */
export function entryMatches(entry: HistoryEntry, pattern: RegExp): boolean {
  const { meta, request } = summariesOf(entry);
  const files = request.fileAttachments?.flatMap(({ key, name }) => [key, name]) ?? [];
  return (
    [meta.url, meta.method, meta.statusCode, entry.filePath, ...files].some((text) =>
      pattern.test(String(text ?? '')),
    ) || hiddenPlaces.some(([, holds]) => holds(pattern, entry))
  );
}
