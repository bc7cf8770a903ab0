/*
 * Pins the order of the colour rules: 'A' with 'M' gives the modified colour, because 'M' is
 * looked for before 'A'.
 */
import { expect, test } from 'vitest';
import { gitStatusColorClass } from './gitStatusColor';

test.each([
  ['?', '?', 'text-vcs-added'],
  ['A', 'M', 'text-vcs-modified'],
  ['A', ' ', 'text-vcs-added'],
  [' ', 'D', 'text-vcs-removed'],
  ['R', ' ', 'text-vcs-modified'],
  [' ', ' ', undefined],
])('a file marked "%s%s" in git', (index, working_dir, color) => {
  expect(gitStatusColorClass({ path: 'a', index, working_dir })).toBe(color);
});
