/*
 * Checks masks against names in one table: a mask of nothing but separators lets every name
 * through, and an exclusion wins over a match.
 */
import { expect, test } from 'vitest';
import { matchesFileMask } from './matchesFileMask';

test.each([
  ['Dockerfile', 'dockerfile', true],
  ['readme.md', 'readme', false],
  ['api/users.json', '*.json', true],
  ['a.json', '!*.json', false],
  ['a.yaml', '!*.json', true],
  ['a.spec.json', '*.json; !*.spec.*', false],
  ['a.txt', ' ,; ', true],
  ['a+b.txt', 'a+?.txt', true],
])('%s and the mask "%s"', (name, mask, isMatched) => {
  expect(matchesFileMask(mask)(name)).toBe(isMatched);
});
