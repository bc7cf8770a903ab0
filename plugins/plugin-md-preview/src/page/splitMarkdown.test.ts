import { expect, test } from 'vitest';
import { splitMarkdown } from './splitMarkdown';

test.each([
  ['blocks', '# A\n\ntext\nmore\n\n\n> quote', [0, 2, 6]],
  ['a loose list', '- a\n\n  more\n\n- b\n\nafter', [0, 6]],
  ['a fence', '````\n\n```\n\na\n````\n\nb', [0, 7]],
  ['inline code that looks like a fence', '```a```\n\nb', [0, 2]],
  ['a comment', '<!--\n\na\n-->\n\nb', [0, 5]],
  ['footnotes', 'a[^1]\n\n[^1]: b', [0]],
])('%s', (_, text, offsets) => {
  expect(splitMarkdown(text).map(({ offset }) => offset)).toEqual(offsets);
});

test('a part gets the definitions that it uses, and equal parts differ in their keys', () => {
  const [first, second] = splitMarkdown('[A]\n\n[A]\n\n[a]: one\n[b]: two');
  expect(first?.text).toBe('[A]\n\n\n[a]: one');
  expect(second?.key).not.toBe(first?.key);
});
