/*
 * Tables of cases for the names that tabs get, then one larger case for the folders that tell
 * files of one name apart.
 */
import { expect, test } from 'vitest';
import { getTabFolders } from './getTabFolders';
import { getTabTitle, shortTabTitle } from './getTabTitle';
import { nextUntitledTitle } from './nextUntitledTab';

// Gaps are filled: with untitled-2 taken but not untitled-1, the lower number is given.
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

// The part behind the arrows goes only for the working directory or when both sides name the same
// commit.
test.each([
  ['a.pelm | main >>> working-directory', 'a.pelm | main'],
  ['a.pelm | 1eb2d8c^ >>> 1eb2d8c', 'a.pelm | 1eb2d8c'],
  ['main >>> feature', 'main >>> feature'],
])('a diff called "%s" is "%s" in its tab', (title, expected) => {
  expect(shortTabTitle(title)).toBe(expected);
});

test('tabs of files with one name say where each lies, and no other tab does', () => {
  const sources = [
    '/p/a/x/list.json',
    '/p/b/x/list.json',
    '/p/list.json',
    'C:\\p\\y\\list.json',
    '/p/users.json',
    null,
  ];
  // The index is the id, so the expected keys are places in `sources`.
  const tabs = sources.map((source, index) => ({
    id: String(index),
    source,
    title: source?.includes('users') ? 'users.json' : 'list.json',
  }));
  const copy = { id: 'copy', source: '/p/users.json', title: 'users.json' };
  // One part would give x twice, so all four list.json tabs take two, which for /p is the whole
  // path. The users.json tabs share one source and the last of `sources` has none, so they get no
  // entry.
  expect(Object.fromEntries(getTabFolders([...tabs, copy]))).toEqual({
    0: 'a/x',
    1: 'b/x',
    2: '/p',
    3: 'p/y',
  });
});
