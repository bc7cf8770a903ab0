/*
 * Checks that a value marked by `keepLiteral` never reads as a reference, even with braces around
 * it, and that `readLiteral` restores it.
 */
import { expect, test } from 'vitest';
import { keepLiteral, readLiteral } from './literalText';

const reference = /\{\{[^}]+\}\}/;

test.each([
  ['{{API_KEY}}', '', ''],
  ['a {{{API_KEY}}} b', '', ''],
  ['{API_KEY}}', '{', ''],
  ['{', '', '{API_KEY}}'],
])('%s between "%s" and "%s" never reads as a reference and comes back whole', (value, before, after) => {
  const text = before + keepLiteral(value, before, after) + after;
  expect(text).not.toMatch(reference);
  expect(readLiteral(text)).toBe(before + value + after);
});
