/*
 * Compares findAll, which goes through a text in pieces, with one cursor that runs over the whole
 * text. Both must give the same starts and ends, also where a match crosses from one piece to the
 * next.
 */
import { SearchQuery, search, setSearchQuery } from '@codemirror/search';
import { EditorState } from '@codemirror/state';
import { expect, test } from 'vitest';
import { findAll, matchesOf } from './searchMatches';

const lines = Array.from({ length: 20_000 }, (_, number) => `${number} Straße aa`).join('\n');
/**
 * Matches of cababcab could overlap here: the one from 65532 to 65540 crosses the first piece's
 * end at 65536, and a search resumed there would wrongly find another at 65537.
 */
const oneLine = 'abcab'.repeat(40_000);

test.each([
  [lines, { search: 'straße aa\n' }],
  [lines, { search: '^\\d+ S', regexp: true }],
  [lines, { search: '$', regexp: true }],
  [lines, { search: 'a\\s\\d', regexp: true }],
  [oneLine, { search: 'cababcab' }],
  [oneLine, { search: 'abc|ab', regexp: true }],
])('finds in pieces what a long text holds (%#)', (doc, query) => {
  const start = EditorState.create({ doc, extensions: search() });
  const { state } = start.update({ effects: setSearchQuery.of(new SearchQuery(query)) });
  const whole = [...matchesOf(state)];
  expect(whole.length).toBeGreaterThan(10_000);
  // Each step yields the same growing object, so the last one holds all matches.
  const found = [...findAll(state)].at(-1);
  expect(found?.starts).toEqual(whole.map(({ from }) => from));
  expect(found?.ends).toEqual(whole.map(({ to }) => to));
});
