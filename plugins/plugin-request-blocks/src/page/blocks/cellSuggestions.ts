/*
 * Supplies what the table blocks suggest in their cells, by column: 0 for the name at the left, 1
 * for the value beside it. A column has either a fixed list or a function of the row, which
 * `valuesByKey` builds so that the values follow the key in that row. For headers, one record
 * feeds both columns: its keys are the names and its lists the values.
 */
import type { TableSuggestion, TableSuggestions } from '@pelmor/sdk/ui';

const labelled = (labels: string[] = []): TableSuggestion[] => labels.map((label) => ({ label }));
const described = (entries: Record<string, string>): TableSuggestion[] =>
  Object.entries(entries).map(([label, description]) => ({ label, description }));

/** Suggests the values of the row's key. */
export const valuesByKey =
  (values: Record<string, string[]>): TableSuggestions[number] =>
  ({ rowContext }) => {
    // The first cell holds the key. Case and outer spaces don't count, so ` content-type` finds
    // `Content-Type`. A row without that cell gives undefined, which equals no name, and the
    // result is an empty list.
    const key = rowContext[0]?.trim().toLowerCase();
    return labelled(Object.entries(values).find(([name]) => name.toLowerCase() === key)?.[1]);
  };

const mediaTypes = [
  'application/json',
  'application/xml',
  'application/yaml',
  'text/plain',
  'text/html',
  'text/csv',
];

/**
 * A header with an empty list is still offered as a name; its value cell then has no suggestions.
 */
const headers: Record<string, string[]> = {
  Accept: [...mediaTypes, 'text/event-stream', '*/*'],
  'Accept-Encoding': ['gzip', 'br', 'deflate', 'identity'],
  'Accept-Language': ['en', 'en-US', '*'],
  Authorization: ['Bearer ', 'Basic '],
  'Cache-Control': ['no-cache', 'no-store', 'max-age=0'],
  Connection: ['keep-alive', 'close'],
  'Content-Type': [...mediaTypes, 'application/x-www-form-urlencoded', 'application/octet-stream'],
  Cookie: [],
  Host: [],
  'Idempotency-Key': [],
  'If-Match': ['*'],
  'If-Modified-Since': [],
  'If-None-Match': ['*'],
  Origin: [],
  Prefer: ['return=minimal', 'return=representation', 'respond-async'],
  Range: ['bytes=0-1023'],
  Referer: [],
  'User-Agent': [],
  'X-API-Key': [],
  'X-Forwarded-For': [],
  'X-Request-Id': [],
  'X-Requested-With': ['XMLHttpRequest'],
};

export const headerSuggestions: TableSuggestions = {
  0: labelled(Object.keys(headers)),
  1: valuesByKey(headers),
};

export const optionSuggestions: TableSuggestions = {
  0: described({ follow_redirects: 'With false, a redirect is the response' }),
  1: valuesByKey({ follow_redirects: ['false'] }),
};

/**
 * A trailing dot or space marks an entry that the user goes on typing behind. `exists` and `not
 * exists` take no value and so end without a space.
 */
export const assertionSuggestions: TableSuggestions = {
  0: described({
    status: 'The status code',
    time: 'The duration in milliseconds',
    size: "The body's size in bytes",
    'headers.': 'A header, by its name',
    'body.': 'A value of the body, by its path',
  }),
  1: described({
    '= ': 'Equal, as without an operator',
    '!= ': 'Not equal',
    '< ': 'Less than',
    '<= ': 'At most',
    '> ': 'More than',
    '>= ': 'At least',
    'contains ': 'Holds this text',
    'not contains ': "Doesn't hold this text",
    'matches ': 'Matches this regular expression',
    exists: 'Is there, and not null',
    'not exists': 'Is missing or null',
  }),
};
