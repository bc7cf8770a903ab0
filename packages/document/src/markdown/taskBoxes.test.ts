/*
 * Checks that list items which begin with a task box, or with something that looks like one, come
 * out of a parse and a write unchanged.
 */
import { expect, test } from 'vitest';
import { documentJsonToMarkdown, parseMarkdown } from '../index';

test.each([
  ['an escaped box', '* \\[x] a\n* \\[ ] **b**'],
  ['a box with its text on the next line', '* [x]\n  a'],
  ['a box beside a definition of its letter', '* [x] a\n\n[x]: u'],
  ['boxes in an inner list and a quote', '> * [ ] *a*\n>   1. [X] b\n>   2. [ ]'],
])('%s is written as it was read', (_, text) => {
  // Only what follows the last "---" line is compared, so front matter in the output plays no
  // part.
  expect(documentJsonToMarkdown(parseMarkdown(text)).split('---\n').at(-1)?.trim()).toBe(text);
});
