import { expect, test } from 'vitest';
import { getTabTitle } from './getTabTitle';
import { nextUntitledTitle } from './nextUntitledTab';

test.each([
  [[], 'untitled.pelm'],
  [['untitled-1.pelm'], 'untitled.pelm'],
  [['untitled.pelm', 'untitled-2.pelm'], 'untitled-1.pelm'],
  [['untitled.pelm', 'untitled-1.pelm', 'untitled-2.pelm'], 'untitled-3.pelm'],
  [['untitled copy.pelm'], 'untitled.pelm'],
])('beside %j the next document is %s', (titles, expected) => {
  expect(nextUntitledTitle(titles)).toBe(expected);
});

test.each([
  ['/project/orders/.pelmor-inherited.pelm', 'orders — inherited'],
  ['C:\\project\\orders\\.pelmor-inherited.pelm', 'orders — inherited'],
  ['/project/orders/list.pelm', 'title'],
  [null, 'title'],
])('the tab of %s is called "%s"', (source, expected) => {
  expect(getTabTitle({ source, title: 'title' })).toBe(expected);
});
