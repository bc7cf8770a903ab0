import { createHash } from 'node:crypto';
import { existsSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { startTestCore, type TestCore } from '../testing/startTestCore';
import { TestRepository } from '../testing/TestRepository';

let core: TestCore;
let git: TestCore['bridge']['git'];
let count = 0;

beforeAll(async () => {
  core = await startTestCore();
  git = core.bridge.git;
});
afterAll(() => core.close());

async function merge(files: Parameters<TestRepository['merge']>[0]): Promise<TestRepository> {
  const repository = TestRepository.create(join(core.folder, `project-${count++}`));
  repository.merge(files);
  await core.bridge.state.setActiveProject(repository.folder);
  return repository;
}

const unmerged = (repository: TestRepository) => repository.git('diff', '--name-only', '--diff-filter=U');

test('conflicts are listed and resolved one by one; the last one stages the file', async () => {
  const text = (word: string) => `${word}\n1\n2\n3\n4\n5\n${word}\n`;
  const repository = await merge({ '-a [1]': [text('old'), text('ours'), text('theirs')] });
  const section = { current: 'ours', incoming: 'theirs', base: null };
  expect(await git.getConflicts()).toEqual([
    { file: '-a [1]', hasConflict: true, sections: [0, 1].map((index) => ({ ...section, index })) },
  ]);
  expect(await git.resolveConflict('-a [1]', 'incoming', 1)).toEqual({ resolved: false });
  expect(unmerged(repository)).toBe('-a [1]');
  expect(await git.resolveConflict('-a [1]', 'both')).toEqual({ resolved: true });
  expect(repository.git('show', ':0:-a [1]')).toBe('ours\ntheirs\n1\n2\n3\n4\n5\ntheirs');
});

test('saving leaves a changed file alone, and can be repeated after staging has failed', async () => {
  const repository = await merge({ a: ['old\n', 'ours\n', 'theirs\n'] });
  const loaded = await git.getFileContent('a');
  const hash = createHash('sha256').update(loaded).digest('hex');
  const save = () => git.saveResolvedFile('a', 'mine\n', repository.folder, hash);
  repository.write({ a: 'from outside\n' });
  await expect(save()).rejects.toMatchObject({ code: 'FILE_CHANGED' });
  expect(repository.read('a')).toBe('from outside\n');

  repository.write({ a: loaded, '.git/index.lock': '' });
  await expect(save()).rejects.toThrow('index.lock');
  rmSync(join(repository.folder, '.git/index.lock'));
  await save();
  expect(repository.git('show', ':0:a')).toBe('mine');
});

test('what is no UTF-8 text of the repository is refused and keeps its bytes', async () => {
  const repository = await merge({ 'a.png': ['\0a', '\0b', '\0c'] });
  writeFileSync(join(repository.folder, 'latin'), Buffer.from('<<<<<<<\né\n=======\n>>>>>>>\n', 'latin1'));
  writeFileSync(join(core.folder, 'outside'), 'secret');
  symlinkSync(core.folder, join(repository.folder, 'link'));
  const reasons = {
    'a.png': 'binary file',
    latin: 'UTF-8',
    '../outside': 'outside',
    'link/outside': 'a link',
  };
  for (const [file, reason] of Object.entries(reasons)) {
    const before = readFileSync(join(repository.folder, file));
    await expect(git.getFileContent(file)).rejects.toThrow(reason);
    await expect(git.resolveConflict(file, 'current')).rejects.toThrow(reason);
    await expect(git.saveResolvedFile(file, 'new')).rejects.toThrow(reason);
    expect(readFileSync(join(repository.folder, file))).toEqual(before);
  }
});

test('a whole version is kept; a file is removed only where that side deleted it', async () => {
  const repository = await merge({ 'a.png': ['\0a', '\0b', '\0c'], gone: ['old', 'edited', null] });
  await git.resolveBinaryConflict('a.png', 'incoming');
  await git.resolveBinaryConflict('gone', 'incoming');
  expect(unmerged(repository)).toBe('');
  expect(existsSync(join(repository.folder, 'gone'))).toBe(false);
  repository.commit('Merge');
  await expect(git.resolveBinaryConflict('a.png', 'current')).rejects.toThrow('not in conflict');
  expect(repository.read('a.png')).toBe('\0c');
});

test("a submodule's conflict ends with the chosen side's commit, in the index and on disk", async () => {
  const inner = await merge({ a: ['old', 'ours', 'theirs'] });
  inner.git('merge', '--abort');
  const repository = await merge({ b: ['old', 'old', 'old'] });
  const local = ['-c', 'protocol.file.allow=always'];
  repository.git(...local, 'submodule', '--quiet', 'add', `file://${inner.folder}`, 'lib');
  repository.git('-C', 'lib', 'checkout', '-q', 'origin/theirs~');
  repository.commit('Add');
  const sides = [
    ['main', 'origin/main'],
    ['theirs', 'origin/theirs'],
  ] as const;
  repository.git('branch', '-f', 'theirs');
  for (const [branch, commit] of sides.toReversed()) {
    repository.git('checkout', '-q', branch);
    repository.git('-C', 'lib', 'checkout', '-q', commit);
    repository.commit(branch);
    repository.git('-C', 'lib', 'checkout', '-q', 'origin/theirs~');
  }
  repository.git('submodule', '--quiet', 'update');
  expect(() => repository.git('merge', 'theirs')).toThrow();
  const [ours, theirs] = ['main', 'theirs'].map((name) => inner.git('rev-parse', name));
  expect(await git.getFileBlob(':2', 'lib')).toMatchObject({ exists: true, commit: ours });
  expect(await git.getFileBlob(':3', 'lib')).toMatchObject({ exists: true, commit: theirs });
  await git.resolveBinaryConflict('lib', 'incoming');
  expect(unmerged(repository)).toBe('');
  expect(repository.git('rev-parse', ':lib')).toBe(theirs);
  expect(repository.git('-C', 'lib', 'rev-parse', 'HEAD')).toBe(theirs);
});

test('a branch that is only on a remote is compared by the name that the list gives it', async () => {
  const origin = await merge({ a: ['old\n', 'ours\n', 'theirs\n'] });
  await core.bridge.state.setActiveProject(origin.cloneTo(join(core.folder, 'clone')).folder);
  expect((await git.diffBranches('main', 'theirs')).files).toContainEqual({
    status: 'M',
    path: 'a',
    oldPath: null,
  });
  expect(await git.getFileAtBranch('theirs', 'a')).toBe('theirs\n');
  expect(await git.getFileBlob('theirs', 'a')).toMatchObject({ exists: true, size: 7 });
});
