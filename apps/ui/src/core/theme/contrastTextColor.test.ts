/*
 * Covers long and short hex, a missing `#`, and a name that isn't hex.
 */
import { expect, test } from 'vitest';
import { contrastTextColor } from './contrastTextColor';

test.each([
  ['#ffff00', '#111111'],
  ['ff0', '#111111'],
  ['#0a658c', '#ffffff'],
  ['yellow', '#ffffff'],
])('a mark on %s is %s', (color, expected) => {
  expect(contrastTextColor(color)).toBe(expected);
});
