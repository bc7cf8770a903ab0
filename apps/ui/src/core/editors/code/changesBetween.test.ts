/*
 * Turns one text into another with `changesBetween` and checks the result, and that places outside
 * the changes follow their letters.
 */
import { ChangeSet, Text } from '@codemirror/state';
import { expect, test } from 'vitest';
import { changesBetween } from './changesBetween';

/**
 * Its 3,000 lines all differ, more than `diffLines` may go through, so the last case tests the one
 * replacement of the middle.
 */
const many = (line: (index: number) => string) =>
  Array.from({ length: 3000 }, (_, index) => line(index)).join('\n');

test.each([
  ['a\nb\nc', 'a\nx\nc\n'],
  ['', 'a\n'],
  ['a\nb\n', ''],
  ['a\nb\nc\nd\ne\n', 'b\nc\nnew\ne'],
  [`top\n${many((index) => `a${index}`)}\nend`, `top\n${many((index) => `b${index}`)}\nend`],
])('text %# becomes the other', (before, after) => {
  const changes = ChangeSet.of(changesBetween(before, after), before.length);
  expect(changes.apply(Text.of(before.split('\n'))).toString()).toBe(after);
  expect(changes.mapPos(0)).toBe(0);
});

test('a place beside the changes stays, also in a changed line', () => {
  const [before, after] = ['one\ntwo\n3 three\nfour\nfive\n', 'zero\none\ntwo\nthree\nfour\n5\n'];
  // Only "3 " goes from the changed line: 11, plus 5 for "zero\n", less 2, is 14.
  const changes = ChangeSet.of(changesBetween(before, after), before.length);
  expect(changes.mapPos(before.indexOf('hree'))).toBe(after.indexOf('hree'));
});
