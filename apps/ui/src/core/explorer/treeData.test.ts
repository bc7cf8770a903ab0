/*
 * Checks the pure functions on the explorer's tree data against one small project, without a store
 * or a core. The shared `data` is never changed in place: `withChildren` and `withoutEntries` copy
 * the maps, so the tests don't depend on their order.
 */
import type { FileTreeNode } from '@pelmor/contract';
import { expect, test } from 'vitest';
import {
  emptyTree,
  foldersAbove,
  nearestLoadedFolder,
  remainingNear,
  withChildren,
  withoutEntries,
} from './treeData';

/**
 * A dot anywhere in the path makes a file, so folders in these tests must have none.
 */
const node = (path: string, git?: string): FileTreeNode => ({
  name: path.split('/').at(-1) ?? '',
  path,
  type: path.includes('.') ? 'file' : 'folder',
  ...(git && { git: { path, index: ' ', working_dir: git } }),
});
const list = (folder: string, ...children: FileTreeNode[]) => [folder, children] as const;

/**
 * The order matters: once something is loaded, `withChildren` skips lists of unknown folders, so
 * `/p` must bring in `/p/api` before its own list comes.
 */
const data = withChildren(emptyTree, [
  list('/p', node('/p/api'), node('/p/a.txt')),
  list('/p/api', node('/p/api/v1'), node('/p/api/b.txt')),
  list('/p/api/v1', node('/p/api/v1/c.txt')),
]);

test('a folder read again without news leaves everything as it is', () => {
  // `toBe` asks for the very same object, not just an equal one.
  expect(withChildren(data, [list('/p', node('/p/api'), node('/p/a.txt'))])).toBe(data);
  const marked = withChildren(data, [list('/p', node('/p/api'), node('/p/a.txt', 'M'))]);
  expect(marked.entries.get('/p/a.txt')?.git?.working_dir).toBe('M');
  expect(marked.folders.get('/p/api/v1')).toEqual(['/p/api/v1/c.txt']);
});

test('what is gone takes along all below it', () => {
  // The second case also names a child of a deleted folder, which is gone by the time its turn
  // comes.
  for (const without of [
    withChildren(data, [list('/p', node('/p/a.txt'))]),
    withoutEntries(data, ['/p/api', '/p/api/b.txt']),
  ]) {
    expect([...without.entries.keys()]).toEqual(['/p/a.txt']);
    expect([...without.folders]).toEqual([['/p', ['/p/a.txt']]]);
  }
});

// The focus starts on `/p/api/v1/c.txt`. With `v1` deleted, the search climbs to `v1` and takes
// the next row there, `b.txt`. The last case gives null because `/p` has a list but no entry of
// its own.
test.each([
  [['/p/api/v1'], '/p/api/b.txt'],
  [['/p/api/b.txt'], '/p/api/v1/c.txt'],
  [['/p/api/v1', '/p/api/b.txt'], '/p/api'],
  [['/p/api'], '/p/a.txt'],
  [['/p/api', '/p/a.txt'], null],
])('once %j are deleted, the keys go on at %s', (deleted, row) => {
  expect(remainingNear(data, withoutEntries(data, deleted), '/p/api/v1/c.txt')).toBe(row);
});

test.each([
  ['/p/api/new.txt', '/p/api'],
  ['/p/new/deep/new.txt', '/p'],
  ['/elsewhere/new.txt', null],
])('a new %s shows first in %s', (path, folder) => {
  expect(nearestLoadedFolder(data, path)).toBe(folder);
});

test('a new entry in a folder that was never opened is read when it is', () => {
  const closed = withChildren(emptyTree, [list('/p', node('/p/api'))]);
  expect(nearestLoadedFolder(closed, '/p/api/new.txt')).toBeNull();
});

test('the folders above a file, from the top', () => {
  expect(foldersAbove('/p', '/p/api/v1/c.txt')).toEqual(['/p/api', '/p/api/v1']);
  expect(foldersAbove('C:\\p', 'C:\\p\\api\\c.txt')).toEqual(['C:\\p\\api']);
  // `/pp` begins with the same letters as `/p` but doesn't lie inside it.
  expect(foldersAbove('/p', '/pp/api/c.txt')).toEqual([]);
});
