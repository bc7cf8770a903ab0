/*
 * Runs the version rules and the rewriting of bundle imports on plain strings, without starting
 * the application.
 */
import { describe, expect, it } from 'vitest';
import { prepareExtensionMain } from './prepareExtensionMain';
import { isVersionGreater, satisfiesVersionRange } from './versionRules';

// A missing part counts as 0: `=1.4` means exactly 1.4.0, so 1.4.1 lies above `<=1.4`. A suffix
// such as `-beta.2` doesn't lower a version. The last row shows that `^`, `~`, bare versions and
// `*` set no limit at all.
it.each([
  ['1.4.0', '>=1.4.0 <2.0.0', true],
  ['1.4.0-beta.2', ' >=1.4.0  <2.0.0 ', true],
  ['2.0.0', '>=1.4.0 <2.0.0', false],
  ['1.3.9', '>=1.4.0 <2.0.0', false],
  ['1.4.0', '=1.4', true],
  ['1.4.1', '<=1.4', false],
  ['1.4.0', '>1.4', false],
  ['0.1.0', '^1.4.0 ~2 3.0.0 *', true],
])('version %s against the range "%s"', (version, range, isSatisfied) => {
  expect(satisfiesVersionRange(version, range)).toBe(isSatisfied);
});

// Parts compare as numbers: 10 is greater than 9, though as text "1.10.0" would sort before
// "1.9.9".
it.each([
  ['1.10.0', '1.9.9', true],
  ['1.2.0', '1.2.0-beta', false],
  ['1.2.0', '1.3', false],
])('whether %s is newer than %s', (one, other, isNewer) => {
  expect(isVersionGreater(one, other)).toBe(isNewer);
});

describe('preparing a community bundle', () => {
  it('rewrites every import of a minified line, and no other text', () => {
    const { main, extraFiles } = prepareExtensionMain(
      `import a from"react";import{jsx as b}from'react/jsx-runtime';import"./own.js";import"https://example.com/x.js";const é="react",d=import("react-dom");`,
    );
    expect(main).toBe(
      `import a from"./__pelmor_shim_react__.js";import{jsx as b}from'./__pelmor_shim_react_jsx_runtime__.js';import"./own.js";import"https://example.com/x.js";const é="react",d=import("./__pelmor_shim_react_dom__.js");`,
    );
    expect(Object.keys(extraFiles)).toEqual([
      '__pelmor_shim_react__.js',
      '__pelmor_shim_react_jsx_runtime__.js',
      '__pelmor_shim_react_dom__.js',
    ]);
  });

  // The import of `dates` spans several lines and `maps` is only exported again, yet both are
  // found; `react` is allowed and stays out of the message.
  it('names every module that is not allowed', () => {
    expect(() => prepareExtensionMain('import"react";import{\na\n}from"dates";export*from"maps"')).toThrow(
      'unsupported bare imports: dates, maps.',
    );
  });
});
