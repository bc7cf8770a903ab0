/*
 * Checks the pure parts of the history: the curl command made from a recorded request, the
 * recorded body, the blocks kept from a section, the hiding of inherited values, the search and
 * the day labels. No panel or bridge is needed, since each test builds its own small entries or
 * document blocks. The curl cases go through `summarizeRequest` and `buildDefaultCurl` and are
 * then read back with `readCurl`, so they compare words and not the quoting of a shell.
 */
import type { BlockNode, HistoryEntry, RequestState } from '@pelmor/contract';
import { rowsToTableNode } from '@pelmor/document';
import { getTable, parseAuthNode, readCurl } from '@pelmor/engine';
import { expect, test } from 'vitest';
import { hideInheritedSecrets } from './capture/hideInheritedSecrets';
import { requestBlocksOf } from './capture/requestBlocksOf';
import { recordedBody, summarizeRequest } from './capture/summarize';
import { buildDefaultCurl, missingInCurl } from './entries/buildDefaultCurl';
import { DAY_MS, historyDateGroup } from './entries/formatting';
import { entryMatches, patternOf } from './entries/searchEntries';

/**
 * The cast lets a test pass a request of any shape, as a stored file might hold it.
 */
const entryOf = (request: unknown) => ({ id: 'a', timestamp: 0, request }) as HistoryEntry;
const rows = (record: Record<string, string>) =>
  Object.entries(record).map(([key, value]) => ({ key, value }));

// Each case gives the changes to a plain POST to `h`, then the words expected after `curl
// --globoff -X POST`. Variables such as `{{id}}` must come through unencoded, while the text
// around them is encoded.
test.each<[string, Partial<RequestState>, string[]]>([
  [
    'query, path and cookie rows',
    {
      url: 'h/{{id}}/{id}#end',
      pathParams: rows({ id: 'a/b' }),
      queryParams: rows({ q: '{{x}} &' }),
      cookies: rows({ c: '1' }),
    },
    ['h/{{id}}/a%2Fb?q={{x}}%20%26#end', '-H', 'Cookie: c=1'],
  ],
  ['an address with blanks', { url: 'h/a b?q={{my name}} c' }, ['h/a%20b?q={{my name}}%20c']],
  ['an empty header', { headers: rows({ 'X-Empty': '' }) }, ['h', '-H', 'X-Empty;']],
  ['a text that looks like a file', { body: "@it's $(x)" }, ['h', '--data-raw', "@it's $(x)"]],
  ['a file as the body', { binary: 'a.bin' }, ['h', '--data-binary', '@/project/a.bin']],
  [
    'an encoded form',
    { contentType: 'application/x-www-form-urlencoded', bodyParams: rows({ 'a=b': 'c&d' }) },
    ['h', '-H', 'Content-Type: application/x-www-form-urlencoded', '--data-urlencode', 'a%3Db=c&d'],
  ],
  [
    'a password',
    { auth: { enabled: true, type: 'basic-auth', config: { username: 'u', password: '{{p}}' } } },
    ['h', '--user', 'u:{{p}}'],
  ],
])('the curl command carries %s', (_, request, words) => {
  const curl = buildDefaultCurl(
    entryOf(summarizeRequest({ method: 'POST', url: 'h', ...request })),
    '/project',
  );
  expect(readCurl(curl, (_request, _leaveOut, command) => command.words)?.requests[0]).toEqual([
    'curl',
    '--globoff',
    '-X',
    'POST',
    ...words,
  ]);
});

// As a curl form argument this field's name would read as a field `a` filled from a file. The
// field must therefore stay out of the command and be named among what is missing, as is the
// signature.
test('what curl cannot carry is named', () => {
  const request = {
    url: 'h',
    contentType: 'multipart/form-data',
    fields: rows({ 'a=@/etc/passwd;': '' }),
    auth: { type: 'oauth1' },
  };
  expect(buildDefaultCurl(entryOf(request))).not.toContain('passwd');
  expect(missingInCurl(entryOf(request))).toEqual(['the oauth1 signature', 'the field "a=@/etc/passwd;"']);
});

// A type of null leaves the decision to the content, where the null character in `a\0b` rules out
// a text. `€` takes three bytes in UTF-8, so 102,400 of them are 307,200 bytes and still kept
// whole, while 200,000 are cut to the first 102,400 and marked.
test.each([
  ['application/xml', '<a/>', '<a/>'],
  ['image/png', 'PNG', null],
  [null, 'a\0b', null],
  ['text/plain', '€'.repeat(102_400), '€'.repeat(102_400)],
  ['text/plain', '€'.repeat(200_000), `${'€'.repeat(102_400)}\n… (truncated)`],
])('of a body only the beginning of a text is kept: %s', (type, text, kept) => {
  expect(recordedBody(new TextEncoder().encode(text), type)).toBe(kept);
});

/**
 * Builds a block as a document holds it, with one table whose rows are key and value pairs.
 */
const table = (type: string, record: Record<string, string>, attrs = {}): BlockNode => ({
  type,
  attrs,
  content: [rowsToTableNode({ type: 'table', rows: Object.entries(record).map((row) => ({ row })) })],
});

// The section's own header `A` wins over the linked one and `B` stays. The auth block set to
// `inherit` doesn't replace the linked token. Neither the link nor the response may be left in the
// result, since the blocks must stand on their own.
test('linked blocks become own ones, without what the section replaces', () => {
  const importedFrom = 'shared.pelm';
  const section = [
    table('headers-table', { A: 'linked', B: 'linked' }, { importedFrom }),
    table('auth', { token: 'linked' }, { importedFrom, authType: 'bearer' }),
    table('auth', {}, { authType: 'inherit' }),
    table('headers-table', { A: 'own' }),
    { type: 'paragraph' },
    { type: 'response' },
  ];
  const document = { type: 'doc', content: requestBlocksOf(section) };
  expect(getTable('headers-table', document)).toMatchObject(rows({ A: 'own', B: 'linked' }));
  expect(parseAuthNode(document)?.config).toEqual({ token: 'linked' });
  expect(JSON.stringify(document)).not.toMatch(/importedFrom|response/);
});

// Values become variables named after their key: `X-Api-Key` turns into `{{inherited_x_api_key}}`.
// An ordinary header such as `Accept` and a value that is a variable already stay readable.
test('an export names the secrets of an inherited document, which git ignores', () => {
  const importedFrom = '/api/.pelmor-inherited.pelm';
  const shown = (block: BlockNode) =>
    getTable(block.type, { type: 'doc', content: [hideInheritedSecrets(block)] });
  expect(
    shown(table('headers-table', { 'X-Api-Key': 'abc', Accept: '*/*', Token: '{{t}}' }, { importedFrom })),
  ).toMatchObject(rows({ 'X-Api-Key': '{{inherited_x_api_key}}', Accept: '*/*', Token: '{{t}}' }));
  // For an API key the `key` row is only the name of the header, so just the `value` row is
  // replaced.
  expect(
    shown(table('auth', { key: 'X-Key', value: 'abc' }, { authType: 'apiKey', importedFrom })),
  ).toMatchObject(rows({ key: 'X-Key', value: '{{inherited_value}}' }));
  expect(shown(table('auth', { username: 'abc' }, { authType: 'basic', importedFrom }))).toMatchObject(
    rows({ username: '{{inherited_username}}' }),
  );
  // A block linked from another document comes back as the same object, password included; `toBe`
  // would fail on a copy.
  const own = table('auth', { password: 'abc' }, { importedFrom: '/api/shared.pelm' });
  expect(hideInheritedSecrets(own)).toBe(own);
});

// The first two entries have no request, or fields of the wrong types, and must give false without
// throwing. The third matches only because case is ignored and its body is also tried without
// spaces.
test('the search reads malformed entries, and JSON without its spaces', () => {
  const entries = [null, { url: 5, headers: [null, { key: 1 }], body: { a: 2 } }, { body: '{ "A": 1 }' }].map(
    entryOf,
  );
  expect(entries.map((entry) => entryMatches(entry, patternOf('"a":1')))).toEqual([false, false, true]);
});

// Midnight is 0 here and the entry lies `before` ms ahead of it. Midnight itself belongs to today,
// and one millisecond earlier to yesterday. An exact multiple of a day still counts to the nearer
// label: `6 * DAY_MS` is the last with a number, and one millisecond more is older.
test.each([
  [0, 'TODAY'],
  [1, 'YESTERDAY'],
  [DAY_MS + 1, '2 DAYS AGO'],
  [6 * DAY_MS, '6 DAYS AGO'],
  [6 * DAY_MS + 1, 'OLDER'],
])('%i ms before midnight is %s', (before, label) => expect(historyDateGroup(-before, 0)).toBe(label));
