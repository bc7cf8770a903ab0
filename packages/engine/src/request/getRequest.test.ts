/*
 * Checks how the blocks of a section become table rows and requests. Small builders make the
 * document nodes, which then go through `getTable` alone or through the whole of `getRequest`. The
 * cases cover the order and replacement of rows, lines within a cell, the protocols and the choice
 * of the authentication block.
 */
import type { PelmBlock } from '@pelmor/contract';
import { expect, test } from 'vitest';
import { getRequest } from './getRequest';
import { getTable } from './getTable';

/**
 * An empty text gives a paragraph without children, which reads back as an empty value.
 */
const cell = (text: string): PelmBlock => ({
  type: 'tableCell',
  content: [{ type: 'paragraph', content: text ? [{ type: 'text', text }] : [] }],
});
/**
 * The table sits inside a typed block, and `attrs` belong to that outer block, where
 * `importedFrom` and `authType` are looked for.
 */
const table = (type: string, rows: string[][], attrs = {}): PelmBlock => ({
  type,
  attrs,
  content: [
    { type: 'table', content: rows.map((cells) => ({ type: 'tableRow', content: cells.map(cell) })) },
  ],
});
const doc = (...content: PelmBlock[]): PelmBlock => ({ type: 'doc', content });
const inherited = { importedFrom: '/p/.pelmor-inherited.pelm' };

// Both rows of `b` are the document's own and stay, gathered at the first one's place. The own `a`
// pushes out the inherited `other`, while `c` has inherited rows only and keeps both. The key `10`
// guards the order: a plain object would list it first.
test("a document's own rows replace inherited ones, and rows keep their order", () => {
  const section = doc(
    table('headers-table', [
      ['b', '1'],
      ['10', '{{x}}'],
      ['a', '{{none}}'],
      ['b', ''],
    ]),
    table(
      'headers-table',
      [
        ['a', 'other'],
        ['c', '1'],
      ],
      inherited,
    ),
    table('headers-table', [['c', '2']], inherited),
  );
  const rows = getTable('headers-table', section, { x: 'y' });
  expect(rows.map(({ key, value }) => `${key}=${value}`)).toEqual([
    'b=1',
    'b=',
    '10=y',
    'a={{none}}',
    'c=1',
    'c=2',
  ]);
});

test('the lines of a cell stay apart, as in the saved document', () => {
  const text = (line: string) => ({ type: 'text', text: line });
  const value = [
    { type: 'paragraph', content: [text('a'), { type: 'hardBreak' }, text('b')] },
    { type: 'paragraph', content: [text('c')] },
  ];
  const row = { type: 'tableRow', content: [cell('note'), { type: 'tableCell', content: value }] };
  const section = doc({ type: 'url-table', content: [{ type: 'table', content: [row] }] });
  expect(getTable('url-table', section)[0]?.value).toBe('a\nb\nc');
});

// The third case has no `smethod`, so the scheme comes from the block's `method` attribute.
test.each([
  [
    {
      type: 'request',
      content: [
        { type: 'method', content: 'PUT' },
        { type: 'url', content: '{{host}}/a' },
      ],
    },
    { protocolType: 'rest', method: 'PUT', url: 'a.test/a' },
  ],
  [
    {
      type: 'socket-request',
      content: [
        { type: 'smethod', content: 'WSS' },
        { type: 'surl', content: 'wss://a' },
      ],
    },
    { protocolType: 'wss', method: 'CONNECT', url: 'wss://a' },
  ],
  [
    { type: 'socket-request', attrs: { method: 'grpc' }, content: [{ type: 'surl', content: 'grpc://a' }] },
    { protocolType: 'grpc', method: 'GRPC', url: 'grpc://a' },
  ],
  [
    { type: 'gqlquery', content: [{ type: 'gqlurl', content: 'http://a/graphql' }] },
    { protocolType: 'graphql', method: 'POST', url: 'http://a/graphql', content_type: 'application/json' },
  ],
])('%o', async (block: PelmBlock, expected) => {
  const cookies = table('cookies-table', [['sid', '1']]);
  expect(await getRequest(doc(block, cookies), 'id', { host: 'a.test' })).toMatchObject(expected);
});

// In the second case neither "inherit" nor the inherited "none" counts as set, so the bearer block
// is reached. A lone "none" leaves the default of a new request.
test.each([
  [[{ authType: 'basic' }, { authType: 'bearer', ...inherited }], 'basic-auth'],
  [
    [{ authType: 'inherit' }, { authType: 'none', ...inherited }, { authType: 'bearer', ...inherited }],
    'bearer-token',
  ],
  [[{ authType: 'none' }], 'none'],
  [[{ authType: 'bearerr' }], 'unknown'],
])('%o authenticates as %s', async (blocks, type) => {
  const section = doc(...blocks.map((attrs) => table('auth', [['token', 'abc']], attrs)));
  expect((await getRequest(section)).auth.type).toBe(type);
});
