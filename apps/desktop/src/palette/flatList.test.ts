/*
 * Tests the file list behind the palette against real folders: which files the ignore rules leave,
 * how a session reuses its listing, and how queries and file masks narrow it. Each test gets a
 * fresh temporary folder with the same small tree.
 */
import { execFileSync } from 'node:child_process';
import { mkdir, mkdtemp, rm, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join, relative } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { closeListing, flatList } from './flatList';
import { startPathListing } from './pathListing';
import { walkFiles } from './walkFiles';

let root: string;
beforeEach(async () => {
  root = await mkdtemp(join(tmpdir(), 'pelmor-list-'));
  // The rules overlap on purpose: `!keep.log` takes one file back from `*.log`, `/private/` holds
  // at the root only and so spares src/private, and inner.txt is ignored by the file in its own
  // folder.
  const files = {
    '.gitignore': '*.log\n/private/\n!keep.log\n',
    '.env': '',
    'a b/ü.pelm': '',
    'a b/keep.log': '',
    'a b/drop.log': '',
    'a b/.gitignore': 'inner.txt',
    'a b/inner.txt': '',
    'private/x.pelm': '',
    'src/private/y.pelm': '',
  };
  for (const [name, text] of Object.entries(files)) {
    // The parent of the file's path, which is its folder.
    await mkdir(join(root, name, '..'), { recursive: true });
    await writeFile(join(root, name), text);
  }
});
afterEach(() => rm(root, { recursive: true, force: true }));

test('ripgrep and the walk behind it list the same files', async () => {
  const listing = startPathListing('one', root, 50);
  // The paths are complete only after this.
  await listing.completion;
  const names = (paths: string[]) => paths.map((path) => relative(root, path)).sort();
  expect(names(listing.allPaths)).toEqual(['a b/keep.log', 'a b/ü.pelm', 'src/private/y.pelm']);
  const walked: string[] = [];
  for await (const path of walkFiles(root)) walked.push(path);
  expect(names(walked)).toEqual(names(listing.allPaths));

  // Whoever keeps the settings of their home in git has it ignore everything else.
  await writeFile(join(root, '.gitignore'), '*');
  // Listed from `src`, the rule in the folder above must not count, or nothing would be found.
  expect(await flatList(join(root, 'src'))).toMatchObject([{ name: 'y.pelm' }]);
});

test.skipIf(process.platform === 'win32')('rules that never end are passed over', async () => {
  // Reading /dev/zero never reaches an end, and opening a pipe that nobody writes to blocks.
  // Either would hang a listing that read it like a normal file.
  await symlink('/dev/zero', join(root, 'src/.gitignore'));
  // mkfifo fails on a path that exists. With the root's rules gone, private/x.pelm is found as
  // well.
  await rm(join(root, '.gitignore'));
  execFileSync('mkfifo', [join(root, '.gitignore')]);
  const found = await flatList(root, 'one', 'pelm');
  expect(found.map(({ name }) => name).sort()).toEqual(['x.pelm', 'y.pelm', 'ü.pelm']);
});

test('a session answers from what it has listed, until it is closed', async () => {
  const names = async (id: string, query: string) =>
    (await flatList(root, id, query)).map(({ name }) => name);
  // The capital letter shows that case doesn't matter.
  expect(await names('one', 'Y.p')).toEqual(['y.pelm']);
  await writeFile(join(root, 'yes.pelm'), '');
  // The file exists by now, but the session's listing is older; closing it makes the same id list
  // anew.
  expect(await names('one', 'ye')).toEqual([]);
  closeListing('one');
  expect(await names('one', 'ye')).toEqual(['yes.pelm']);
  expect(await names('two', '')).toEqual(['keep.log', 'ü.pelm', 'y.pelm', 'yes.pelm']);
});

test('a file mask finds what stands behind many others', async () => {
  // These fit the query 'user' too, so only the mask tells user.yaml from them.
  await Promise.all(
    Array.from({ length: 60 }, (_, index) => writeFile(join(root, `user-${index}.pelm`), '')),
  );
  await writeFile(join(root, 'src/private/user.yaml'), '');
  for (const query of ['', 'user']) {
    const found = await flatList(root, 'one', query, undefined, '*.yaml, !*.json');
    expect(found.map(({ name }) => name)).toEqual(['user.yaml']);
  }
});
