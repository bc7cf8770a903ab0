/*
 * Merges a section's own blocks with those of a near and a far folder, and compares the order and
 * origin of the result.
 */
import type { PelmBlock } from '@pelmor/contract';
import { expect, test } from 'vitest';
import { mergeInheritedBlocks } from './mergeInheritedBlocks';

const auth = (authType: string): PelmBlock => ({ type: 'auth', attrs: { authType } });
const headers: PelmBlock = { type: 'headers-table', content: [{ type: 'table' }] };
const inherited = [
  { path: 'near', blocks: [auth('inherit'), headers, headers, { type: 'request-separator' }] },
  {
    path: 'far',
    blocks: [auth('bearer'), headers, { type: 'linkedFile' }, { type: 'paragraph' }, { type: 'query-table' }],
  },
];

test.each([
  [
    'an open auth block lets the nearest real one in',
    [auth('inherit')],
    ['auth inherit', 'auth inherit near', 'headers-table near', 'headers-table near', 'auth bearer far'],
  ],
  ["a section's own blocks hold", [auth('basic'), headers], ['auth basic', 'headers-table']],
])('%s', (_, own, expected) => {
  // Shortens a block to words such as "auth bearer far"; missing parts drop out.
  const merged = mergeInheritedBlocks(own, inherited).map(({ type, attrs }) =>
    [type, attrs?.authType, attrs?.importedFrom].filter(Boolean).join(' '),
  );
  // Both cases end with the far query-table, as no nearer place has one. Separators, linked files
  // and paragraphs must not show up.
  expect(merged).toEqual([...expected, 'query-table far']);
});
