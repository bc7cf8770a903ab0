/*
 * Pins the version order behind update offers: 2.10 above 2.9, the way back from a prerelease to
 * stable, and text that is no version.
 */
import { expect, it } from 'vitest';
import { isNewerRelease } from './isNewerRelease';

it.each([
  ['2.10.0', '2.9.0', true],
  ['2.5.0', '2.5.0', false],
  ['2.5.0', '2.5.1', false],
  ['2.5.0', '2.5.1-beta.1', true],
  ['2.4.9', '2.5.1-beta.1', false],
  ['2.5.0-beta.2', '2.5.0-beta.1', true],
  ['2.5.0-beta.1', '2.5.0-beta.2', false],
  ['latest', '2.5.0', false],
])('%s is newer than %s: %s', (candidate, current, expected) => {
  expect(isNewerRelease(candidate, current)).toBe(expected);
});
