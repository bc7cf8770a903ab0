/*
 * Checks the order, the limit and the object identity of what `keepDocuments` returns, starting
 * from eight documents kept in the order a to h.
 */
import type { TabContent } from '@pelmor/contract';
import { expect, test } from 'vitest';
import { type KeptDocuments, keepDocuments } from './keptDocuments';

const document = (tabId: string, content = 'text') =>
  ({ type: 'document', tabId, title: tabId, source: `/${tabId}`, content }) as TabContent;
const ids = (kept: KeptDocuments) => kept.map(({ tabId }) => tabId).join('');
/**
 * Nine open tabs against a limit of eight, so showing i must push one out.
 */
const open = [...'abcdefghi'];
const eight = [...'abcdefgh'].reduce<KeptDocuments>(
  (kept, id) => keepDocuments(kept, document(id), open),
  [],
);

test('the ninth document takes the place of the one shown longest ago', () => {
  expect(ids(eight)).toBe('abcdefgh');
  // Showing a again moves it to the end, which leaves b as the next to go.
  const again = keepDocuments(eight, document('a'), open);
  expect(ids(again)).toBe('bcdefgha');
  expect(ids(keepDocuments(again, document('i'), open))).toBe('cdefghai');
});

test('a document keeps its record until its text changes, and goes with its tab', () => {
  // `document` builds a new object each time, so `toBe` passes only if the old list comes back.
  expect(keepDocuments(eight, document('h'), open)).toBe(eight);
  expect(keepDocuments(eight, document('a'), open).at(-1)).toBe(eight[0]);
  expect(keepDocuments(eight, document('a', 'new'), open).at(-1)?.content).toBe('new');
  expect(ids(keepDocuments(eight, null, ['b', 'd']))).toBe('bd');
});
