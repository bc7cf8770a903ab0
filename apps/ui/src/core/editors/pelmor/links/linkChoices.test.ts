/*
 * Checks in two tables which entries a document offers and which attributes the inserted nodes
 * carry. The second table takes one entry by its index and hands it on with the same nodes, as the
 * code under test expects, with "/api/users.pelm" as the document's path.
 */
import type { BlockNode } from '@pelmor/contract';
import { expect, test } from 'vitest';
import { listBlockEntries, nodesForEntry } from './linkChoices';

const heading = (uid?: string): BlockNode => ({ type: 'heading', attrs: { uid } });
const separator = (uid?: string): BlockNode => ({
  type: 'request-separator',
  attrs: { uid, label: 'Login' },
});
const link: BlockNode = {
  type: 'linkedBlock',
  attrs: { uid: 'l', blockUid: 'far', originalFile: '/far.pelm' },
};
const imported: BlockNode = {
  type: 'linkedFile',
  attrs: { uid: 'f', originalFile: '/far.pelm', sectionUid: 's' },
};

// In the first row the heading without a uid and the import drop out, so two blocks remain behind
// "file" and "section". In the last row the separator without a uid yields nothing, and heading
// "c" behind it is lost too.
test.each([
  [[heading('a'), heading(), imported, link], 'file section block block'],
  [[heading()], 'file'],
  [[separator(), heading()], 'file'],
  [
    [heading('a'), separator('s'), heading('b'), separator(), heading('c'), separator('t')],
    'linked-section block linked-section',
  ],
])('offers %j as %s', (nodes, kinds) => {
  expect(
    listBlockEntries(nodes)
      .map(({ kind }) => kind)
      .join(' '),
  ).toBe(kinds);
});

test.each([
  [
    'a whole document',
    [heading('a')],
    0,
    [{ label: 'users' }, { originalFile: '/api/users.pelm', sectionUid: null }],
  ],
  [
    'a section',
    [separator('s'), heading('a')],
    0,
    [{ label: 'Login' }, { originalFile: '/api/users.pelm', sectionUid: 's' }],
  ],
  [
    'an import, by its own target',
    [imported],
    0,
    [{ label: 'far' }, { originalFile: '/far.pelm', sectionUid: 's' }],
  ],
  [
    'a link, by its own source',
    [heading('a'), link],
    1,
    [{ blockUid: 'a' }, { blockUid: 'far', originalFile: '/far.pelm' }],
  ],
])('links %s', (_name, nodes, index, attrs) => {
  const entry = listBlockEntries(nodes)[index];
  const inserted = entry && nodesForEntry(entry, nodes, '/api/users.pelm');
  // Arrays must match in length but attributes may have extras, so the random uids pass while a
  // surplus node fails.
  expect(inserted).toMatchObject(attrs.map((expected) => ({ attrs: expected })));
});
