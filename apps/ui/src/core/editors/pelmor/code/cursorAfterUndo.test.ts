import { ChangeSet } from '@codemirror/state';
import { expect, test } from 'vitest';
import { changesBetween, replaceMiddle } from '../../code/changesBetween';
import { cursorAfterUndo } from './cursorAfterUndo';

// "|" is the cursor.
test.each([
  ['a line typed below another', '{\n  "a": 1,\n  "b": 2,|\n  "c": 3\n}', '{\n  "a": 1,|\n  "c": 3\n}'],
  ['the same again', '{\n  "a": 1,|\n  "c": 3\n}', '{\n  "a": 1,\n  "b": 2,|\n  "c": 3\n}'],
  ['an empty line', 'a\n|\nb', 'a|\nb'],
  ['a line break at the start of a line', 'a\n\n|b', 'a\n|b'],
  ['a line break above an indented line', 'a\n\n  |b', 'a\n|  b'],
  ['a line break in a line', 'a\n|b', 'a|b'],
  ['a letter in an empty line', 'a\nx|\nb', 'a\n|\nb'],
  ['a letter in a word', 'a\nlett|er', 'a\nlet|er'],
  ['a deleted letter', 'a\nle|er', 'a\nlet|er'],
  ['a first line', 'a\n|b', '|b'],
  ['a last line', 'a\nb|', 'a|'],
])('%s', (_, marked, expected) => {
  const [before, after] = [marked.replace('|', ''), expected.replace('|', '')];
  // Long texts are compared from both ends only.
  for (const find of [changesBetween, replaceMiddle]) {
    const changes = ChangeSet.of(find(before, after), before.length);
    const place = cursorAfterUndo(changes, before, after, marked.indexOf('|'));
    expect(`${after.slice(0, place)}|${after.slice(place)}`).toBe(expected);
  }
});
