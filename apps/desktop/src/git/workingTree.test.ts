import { execFileSync } from 'node:child_process';
import { existsSync, rmSync } from 'node:fs';
import { appendFile, mkdir, rm, utimes } from 'node:fs/promises';
import { join } from 'node:path';
import { withPelmorRules } from '@pelmor/engine/node';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { startTestCore, type TestCore } from '../testing/startTestCore';
import { TestRepository } from '../testing/TestRepository';
import { dedupeNextRun } from './dedupeInFlight';

let core: TestCore;
let git: TestCore['bridge']['git'];
let count = 0;

beforeAll(async () => {
  core = await startTestCore();
  git = core.bridge.git;
});
afterAll(() => core.close());

function create(files: Record<string, string>): TestRepository {
  const repository = TestRepository.create(join(core.folder, `project-${count++}`));
  repository.commit('first', { '.gitignore': withPelmorRules('*.log\n'), ...files });
  return repository;
}

async function open(files: Record<string, string> = {}): Promise<TestRepository> {
  const repository = create(files);
  await core.bridge.state.setActiveProject(repository.folder);
  return repository;
}

test('files are staged, unstaged and committed by their very names, and the commit is undone', async () => {
  const repository = await open({ old: 'same\n', gone: 'x', 'ü 1.pelm': 'a' });
  repository.git('mv', 'old', 'new');
  await rm(join(repository.folder, 'gone'));
  repository.write({ 'ü [1].pelm': 'b', 'ü 1.pelm': 'b', '-n': 'c' });
  await git.stage(['ü [1].pelm', '-n', 'gone', 'never there']);
  repository.write({ '-n': 'again' });
  expect(await git.getStatus()).toMatchObject({
    staged: ['-n', 'gone', 'new', 'ü [1].pelm'],
    modified: ['-n', 'ü 1.pelm'],
    deleted: ['gone'],
    renamed: [{ from: 'old', to: 'new' }],
    files: [
      { path: '-n', index: 'A', workingTree: 'M', status: 'staged' },
      {},
      {},
      {},
      { status: 'modified' },
    ],
    current: 'main',
    published: false,
    ahead: 1,
  });
  await git.unstage([]);
  await git.unstage(['new', 'gone']);
  await git.commit('-second\n\n# body');
  expect(repository.git('log', '-1', '--format=%B')).toBe('-second\n\n# body');
  expect(await git.uncommit(repository.git('rev-parse', 'HEAD'))).toBe('-second\n\n# body');
  expect((await git.getStatus())?.staged).toEqual(['-n', 'ü [1].pelm']);
  await expect(git.uncommit(repository.git('rev-parse', 'HEAD'))).rejects.toThrow(
    "ambiguous argument 'HEAD~1'",
  );
});

test('one commit holds all of a change to .gitignore', async () => {
  const repository = await open();
  for (const rule of ['*.orig', '!keep.log']) {
    await appendFile(join(repository.folder, '.gitignore'), `${rule}\n`);
    await git.stage(['.gitignore']);
    await git.commit(rule);
    expect(repository.git('show', '--format=', '--shortstat')).toBe('1 file changed, 1 insertion(+)');
    expect((await git.getStatus())?.files).toEqual([]);
  }
  repository.commit('in a terminal', { '.gitignore': `${repository.read('.gitignore')}*.old\n`, a: '' });
  repository.write({ a: 'changed' });
  await git.stage(['a']);
  await git.commit('a');
  expect((await git.getStatus())?.files).toEqual([]);
  await appendFile(join(repository.folder, '.gitignore'), '!staged.log\n');
  repository.git('add', '.gitignore');
  await git.commit('staged in a terminal');
  expect((await git.getStatus())?.files).toEqual([]);

  const own = repository.read('.gitignore');
  repository.merge({ '.gitignore': [own, `a\n${own}`, `b\n${own}`] });
  await git.saveResolvedFile('.gitignore', `a\nb\n${own}!c\n`);
  await git.commit('merged');
  expect((await git.getStatus())?.files).toEqual([]);
});

test('on a branch without our rules, only a shared inherited document goes into a commit', async () => {
  const repository = await open();
  const commitAll = async (...names: string[]) => {
    repository.write(Object.fromEntries(['new', ...names].map((name) => [name, crypto.randomUUID()])));
    repository.git('add', '-A');
    await git.commit('all');
    return repository.git('ls-files', '--', '*.pelm');
  };
  const own = 'own/.pelmor-inherited.pelm';
  repository.commit('no rules, and once a shared one', { '.gitignore': '', [own]: 'shared' });
  rmSync(join(repository.folder, own));
  repository.commit('no longer shared');
  expect(await commitAll(own)).toBe('');
  const shared = 'shared/.pelmor-inherited.pelm';
  repository.write({ '.gitignore': `!/${shared}\n` });
  expect(await commitAll(shared)).toBe(shared);

  rmSync(join(repository.folder, own));
  // Git would take one's own for the renamed shared one.
  const text = 'Each request in this folder inherits these blocks.\n';
  repository.commit('no rules again', { '.gitignore': '', [shared]: `${text}shared` });
  rmSync(join(repository.folder, shared));
  repository.write({ [own]: `${text}secret` });
  expect(await commitAll()).toBe('');

  rmSync(join(repository.folder, own));
  const others = 'theirs/.pelmor-inherited.pelm';
  repository.merge({ '.gitignore': ['', '', ''], [others]: [null, null, 'shared'], a: ['', 'b', 'c'] });
  expect(await commitAll(own)).toBe(others);
});

test('what git refuses to stage is named, and the rest is staged', async () => {
  const repository = await open();
  TestRepository.create(join(repository.folder, 'empty'));
  repository.write({ a: '', 'b.log': '', c: '' });
  await expect(git.stage(['a', 'empty/', 'b.log', 'c'])).rejects.toThrow(
    /^Couldn't stage "b.log": .* ignored .*\. "empty\/": It is a repository/,
  );
  expect((await git.getStatus())?.staged).toEqual(['a', 'c']);
});

test('a hook can refuse a commit, and its own patterns work', async () => {
  const repository = await open();
  const hook = `#!/bin/sh\ngit diff --cached --quiet -- '*.txt' || { echo 'No texts, please'; exit 1; }\n`;
  repository.write({ '.git/hooks/pre-commit': hook }, 0o755);
  repository.write({ 'a.txt': '' });
  await git.stage(['a.txt']);
  await expect(git.commit('text')).rejects.toThrow('No texts, please');
});

test('discarding asks, says what it deletes, and leaves a repository inside alone', async () => {
  const repository = await open({ kept: 'first' });
  TestRepository.create(join(repository.folder, 'inner')).commit('work');
  repository.write({ kept: 'edited', 'new/a': '', b: '', added: 'staged' });
  await git.stage(['added']);
  repository.write({ added: 'edited' });
  expect(await git.discard(['new/a'])).toEqual({ canceled: true });
  expect(core.shell.shownMessages.at(-1)).toMatchObject({
    message: 'Delete "a"?',
    buttons: ['Cancel', 'Delete'],
  });

  repository.write({ '.git/index.lock': '' });
  core.shell.answers.push('Discard', 'Discard');
  await expect(git.discard(['kept', 'b'])).rejects.toThrow('Git index is locked.');
  await rm(join(repository.folder, '.git/index.lock'));

  await expect(git.discard(['kept', 'added', 'new/a', 'b', 'inner/'])).rejects.toThrow(
    `Couldn't discard "inner/"`,
  );
  expect(core.shell.shownMessages.at(-1)?.detail).toMatch(
    /2 untracked file\(s\).*\n"inner\/" is a repository/,
  );
  expect(repository.read('added')).toBe('staged');
  expect((await git.getStatus())?.files.map(({ path }) => path)).toEqual(['added', 'inner/']);
});

test('a submodule is put back to the recorded commit, and neither that nor a clone is staged by accident', async () => {
  const library = create({ a: '1' });
  const repository = await open();
  repository.git('-c', 'protocol.file.allow=always', 'submodule', 'add', '-q', library.folder, 'lib');
  repository.commit('with a submodule');
  const lib = new TestRepository(join(repository.folder, 'lib')).identify();
  const update = lib.commit('update', { a: '2' });
  await git.stage(['lib']);
  await git.commit('a colleague updates it');
  lib.git('checkout', '-q', 'HEAD^');
  expect(await git.getFileBlob('HEAD', 'lib')).toMatchObject({ commit: update });
  expect(await git.getFileBlob(null, 'lib')).toMatchObject({ commit: library.git('rev-parse', 'HEAD') });
  TestRepository.create(join(repository.folder, 'clone')).commit('work');
  repository.write({ b: '' });

  await expect(git.stage(['lib', 'clone/', 'b'])).rejects.toThrow(
    /^Couldn't stage "lib": .* older commit\..*"clone\/": /,
  );
  expect((await git.getStatus())?.staged).toEqual(['b']);
  core.shell.answers.push('Discard', 'Discard');
  await git.discard(['lib']);
  expect(lib.git('rev-parse', 'HEAD')).toBe(update);

  lib.git('checkout', '-q', '--detach');
  const unnamed = lib.commit('on no branch');
  await expect(git.discard(['lib'])).rejects.toThrow(`Couldn't discard "lib": The submodule has commits`);
  expect(lib.git('rev-parse', 'HEAD')).toBe(unnamed);
}, 60_000);

test('changes are stashed and come back; stashing nothing fails', async () => {
  const repository = await open({ a: '1' });
  await expect(git.stash()).rejects.toThrow('No local changes to save');
  repository.write({ a: '2' });
  await git.stash('a | b');
  const hash = repository.git('rev-parse', 'stash');
  expect(await git.stashList()).toEqual([
    { hash, index: 0, ref: 'stash@{0}', message: 'On main: a | b', date: expect.stringContaining('ago') },
  ]);
  repository.write({ a: '3' });
  await Promise.all([git.stash('newer'), git.stashPop(hash)]);
  expect(repository.read('a')).toBe('2');
  await expect(git.stashPop(hash)).rejects.toThrow('This stash is gone');
});

test('the history tells commits, their files and their diffs, also of the first', async () => {
  const lines = 'a\nb\nc\nd\ne\n';
  const repository = await open({ 'ü.txt': lines });
  const first = repository.git('rev-parse', 'HEAD');
  repository.git('mv', 'ü.txt', 'ö.txt');
  const second = repository.commit('Move\n\nOne.\n\nTwo.', { 'ö.txt': `${lines}f\n`, picture: '\0' });
  expect((await git.getLog(1))?.all).toMatchObject([
    { hash: second, message: 'Move', author: 'Ada Tester', refs: 'HEAD -> main', parents: [first] },
  ]);
  expect(await git.getCommitDetails(second)).toMatchObject({
    authorEmail: 'ada@example.com',
    parents: [first],
    subject: 'Move',
    body: 'One.\n\nTwo.',
  });
  expect(await git.getCommitDetails('f'.repeat(40))).toBeNull();
  expect(await git.getCommitFiles(second)).toEqual([
    { path: 'picture', status: 'A', insertions: 0, deletions: 0, changes: 0 },
    { path: 'ö.txt', oldPath: 'ü.txt', status: 'R', insertions: 1, deletions: 0, changes: 1 },
  ]);
  expect((await git.getCommitFiles(first))[1]).toMatchObject({ path: 'ü.txt', status: 'A', insertions: 5 });
  expect(await git.diffBranches(first, second)).toEqual({
    summary: { files: 2, insertions: 1, deletions: 0 },
    files: [
      { status: 'A', path: 'picture', oldPath: null },
      { status: 'R083', path: 'ö.txt', oldPath: 'ü.txt' },
    ],
  });
  expect(await git.diffFile(`${first}^`, first, 'ü.txt')).toContain('+a\n+b');
  await expect(git.diffBranches('nothing^', first)).rejects.toThrow('bad revision');
});

test('a branch is shown and compared by its name, also where a tag has the same', async () => {
  const repository = await open({ a: 'tagged' });
  repository.git('tag', 'main');
  repository.commit('second', { a: 'branch' });
  expect((await git.getBranches())?.activeBranch).toBe('main');
  expect(await git.getFileAtBranch('main', 'a')).toBe('branch');
});

test('a commit is listed before its parent, whatever their dates', async () => {
  const repository = await open();
  repository.git('checkout', '-b', 'side');
  vi.stubEnv('GIT_COMMITTER_DATE', '2001-01-01T00:00:00Z');
  repository.commit('side');
  vi.unstubAllEnvs();
  repository.git('checkout', 'main');
  repository.git('merge', '--no-ff', '-m', 'merge', 'side');
  expect((await git.getLog())?.all.map(({ message }) => message)).toEqual(['merge', 'side', 'first']);
});

test.each([
  ['12+ada@users.noreply.github.com', 'https://avatars.githubusercontent.com/u/12?s=64&v=4'],
  [' Ada@Users.Noreply.GitHub.com', 'https://github.com/ada.png?size=64'],
  [
    'ada@example.com',
    expect.stringMatching(/^https:\/\/www.gravatar.com\/avatar\/[0-9a-f]{64}\?s=64&d=404$/),
  ],
  [' ', null],
])('the avatar of "%s"', async (email, url) => {
  await open();
  expect(await git.getAuthorAvatar(email, 'abcdef1')).toEqual(url);
});

test("a folder without a repository has no status, and a damaged repository tells git's reason", async () => {
  const repository = create({});
  await mkdir(join(repository.folder, 'plain'));
  await core.bridge.state.setActiveProject(join(repository.folder, 'plain'));
  expect(await git.getStatus()).toBeNull();
  await expect(git.commit('into the repository around it')).rejects.toThrow('Not a git repository');
  await appendFile(join(repository.folder, '.git/config'), 'no setting\n');
  await core.bridge.state.setActiveProject(repository.folder);
  await expect(git.getStatus()).rejects.toThrow('bad config line');
});

test('a pipe in the place of a HEAD further down holds up nothing', async () => {
  const repository = await open({ a: '1' });
  repository.write({ a: '2', 'trap/.git/refs/x': '', 'trap/.git/objects/x': '' });
  execFileSync('mkfifo', [join(repository.folder, 'trap/.git/HEAD')]);
  expect((await git.listRepos(true)).repos).toHaveLength(1);
  expect((await git.getStatus())?.files).toMatchObject([{ path: 'a' }]);
  execFileSync('mkfifo', [join(repository.folder, '.gitattributes')]);
  await expect(git.getStatus()).rejects.toThrow('.gitattributes is a pipe');
});

test.each(['attributesFile', 'excludesFile'])(
  'a pipe as core.%s holds up neither a status nor a pull',
  async (name) => {
    const repository = await open({ a: '1' });
    execFileSync('mkfifo', [join(repository.folder, '.git/pipe')]);
    repository.git('remote', 'add', 'origin', repository.folder);
    repository.git('config', `core.${name}`, '.git/pipe');
    repository.write({ a: '2' });
    await expect(git.getStatus()).rejects.toThrow('pipe is a pipe');
    await expect(git.pull()).rejects.toThrow('pipe is a pipe');
  },
);

test('those who ask during a run share the next one', async () => {
  let runs = 0;
  const read = dedupeNextRun(async () => ++runs);
  expect(await Promise.all([read('a'), read('a'), read('a')])).toEqual([1, 2, 2]);
  expect(await read('a')).toBe(3);
});

test('browsing a repository runs no program that it names, while staging runs its filter', async () => {
  const marker = join(core.folder, 'marker');
  const repository = create({ '.gitattributes': 'a filter=x=y diff=t\nb filter=included\n', a: '1', b: '1' });
  const inner = TestRepository.create(join(repository.folder, 'inner'));
  inner.commit('inner', { '.gitattributes': 'c filter=inner\n', c: '1' });
  repository.commit('second', { a: '2' });
  const signature = 'gpgsig -----BEGIN PGP SIGNATURE-----\n -----END PGP SIGNATURE-----';
  repository.write({
    '.git/signed': `${repository.git('cat-file', 'commit', 'HEAD').replace('\n\n', `\n${signature}\n\n`)}\n`,
  });
  const signed = repository.git('hash-object', '-w', '-t', 'commit', '.git/signed');
  repository.git('update-ref', 'HEAD', signed);
  repository.git('update-ref', '--create-reflog', 'refs/stash', signed);
  const program = join(repository.folder, '.git/program');
  repository.write({ '.git/program': `#!/bin/sh\necho "$*" >> '${marker}'\n` }, 0o755);
  repository.write({ '.git/more': `[filter "included"]\nprocess = ${program}\nrequired = true\n` });
  inner.git('config', 'filter.inner.clean', program);
  repository.git('remote', 'add', 'origin', 'ssh://localhost/x');
  const keys = [
    'filter.x=y.clean',
    'diff.t.textconv',
    'diff.external',
    'gpg.program',
    'core.sshCommand',
    'core.fsmonitor',
  ];
  for (const key of keys) repository.git('config', key, program);
  repository.git('config', 'log.showSignature', 'true');
  repository.git('config', 'include.path', 'more');
  // Git reads a file's content only when its time has changed.
  for (const name of ['a', 'b', 'inner/c']) await utimes(join(repository.folder, name), 1, 1);

  await core.bridge.state.setActiveProject(repository.folder);
  await core.bridge.files.tree(repository.folder);
  expect((await git.getStatus())?.files).toEqual([]);
  expect((await git.getLog())?.all).toHaveLength(2);
  expect(await git.getCommitDetails(signed)).toMatchObject({ subject: 'second' });
  expect(await git.getCommitFiles(signed)).toHaveLength(2);
  expect(await git.diffFile(`${signed}^`, signed, 'a')).toContain('+2');
  expect(await git.getFileAtBranch(':0', 'a')).toBe('2');
  expect(await git.getFileBlob(':0', 'a')).toMatchObject({ exists: true });
  await git.stashList();
  expect(await git.fetchRemote({ automatic: true })).toBeNull();
  expect(existsSync(marker)).toBe(false);

  for (const key of ['core.fsmonitor', 'include.path']) repository.git('config', '--unset', key);
  await git.stage(['a']);
  expect(existsSync(marker)).toBe(true);
});
