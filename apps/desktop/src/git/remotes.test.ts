import { once } from 'node:events';
import { existsSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { type AddressInfo, createServer, type Socket } from 'node:net';
import { join } from 'node:path';
import { createBridge, withScope } from '@pelmor/contract';
import { withPelmorRules } from '@pelmor/engine/node';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { startTestCore, type TestCore } from '../testing/startTestCore';
import { TestRepository } from '../testing/TestRepository';
import { withoutPelmorRules } from './gitignore';

let core: TestCore;
let git: TestCore['bridge']['git'];
let remote: TestRepository;
let mine: TestRepository;
let colleague: TestRepository;
let count = 0;

beforeAll(async () => {
  core = await startTestCore();
  git = core.bridge.git;
});
afterAll(() => core.close());

const newFolder = () => join(core.folder, `folder-${count++}`);

beforeEach(async () => {
  remote = TestRepository.create(newFolder(), '--bare');
  mine = TestRepository.create(newFolder());
  mine.commit('first', { '.gitignore': withPelmorRules(''), 'docs/a': 'first\n' });
  await core.bridge.state.setActiveProject(mine.folder);
  await expect(git.push()).rejects.toThrow('No remote configured for push');
  await git.setRemoteUrl(remote.folder);
  expect(await git.push()).toEqual({ branch: 'main' });
  colleague = remote.cloneTo(newFolder());
});

test('a pull while another program writes the index leaves no merge that would undo the work of others', async () => {
  colleague.commit('theirs', { 'docs/b': 'theirs\n' });
  colleague.git('push');
  mine.commit('ours', { 'docs/a': 'ours\n' });
  mine.write({ '.git/index.lock': '' });
  await expect(git.pull()).rejects.toThrow('index.lock');
  expect(await git.getStatus()).toMatchObject({ merging: false });
  rmSync(join(mine.folder, '.git/index.lock'));
  await git.pull();
  expect(mine.read('docs/b')).toBe('theirs\n');
});

test.each(['docs/.pelmor-inherited.pelm', '.pelmor/env-private.yaml'])(
  "a colleague's %s replaces one's own, whose text is kept",
  async (name) => {
    mine.write({ [name]: 'own password\n' });
    colleague.write({ [name]: 'shared\n' });
    colleague.git('add', '-f', name);
    colleague.git('commit', '-m', 'share');
    colleague.git('push');
    await git.pull();
    expect(mine.read(name)).toBe('shared\n');
    const [kept] = readdirSync(join(mine.folder, '.pelmor')).filter((folder) => /^\d+$/.test(folder));
    expect([mine.read(`.pelmor/${kept}/${name}`), mine.git('status', '--short')]).toEqual([
      'own password\n',
      '',
    ]);
  },
);

test('a refused push is followed by a pull, a merge that keeps our side, and a push', async () => {
  colleague.commit('theirs', { 'docs/a': 'theirs\n' });
  colleague.git('push');
  mine.commit('ours', { 'docs/a': 'ours\n' });
  await expect(git.push()).rejects.toThrow('(fetch first)');
  await git.fetchRemote({ automatic: true });
  expect(await git.getStatus()).toMatchObject({
    tracking: 'origin/main',
    ahead: 1,
    behind: 1,
    merging: false,
  });
  await expect(git.pull()).rejects.toThrow('CONFLICT (');
  expect(await git.getStatus()).toMatchObject({
    conflicted: ['docs/a'],
    files: [],
    prepared: { message: expect.stringMatching(/^Merge branch 'main' of \S+$/) },
  });
  mine.write({ 'docs/a': 'ours\n' });
  await git.stage(['docs/a']);
  expect(await git.getStatus()).toMatchObject({ staged: [], conflicted: [], merging: true });
  await git.commit('Merge');
  await git.push();
  expect(await git.getStatus()).toMatchObject({ published: true, ahead: 0, behind: 0, outgoing: false });
});

test('a pull merges documents by their blocks, and other texts by their lines', async () => {
  const request = (uid: string, method: string) =>
    `\`\`\`pelm\n---\ntype: request\nattrs:\n  uid: ${uid}\ncontent:\n  - type: method\n    content: ${method}\n---\n\`\`\`\n`;
  const texts = (...lines: string[]) => ({
    'clean.pelm': lines.join('\n'),
    "it's 50%.pelm": lines[0] ?? '',
    'latin.pelm': Buffer.from(`\u00e9\n${lines[0]}`, 'latin1'),
  });
  const push = (repository: TestRepository, files: ReturnType<typeof texts>) => {
    repository.write(files);
    repository.commit('documents');
  };
  push(mine, texts(request('a', 'GET'), request('b', 'GET')));
  await git.push();
  colleague.git('pull');
  push(colleague, texts(request('a', 'PUT'), request('b', 'GET')));
  colleague.git('push');
  push(mine, texts(request('b', 'GET'), request('a', 'GET')));
  mine.write(texts(request('a', 'POST')));
  mine.write({ 'clean.pelm': `${request('b', 'GET')}\n${request('a', 'GET')}` });
  mine.commit('ours');
  await expect(git.pull()).rejects.toThrow('CONFLICT (');
  expect((await git.getStatus())?.conflicted).toEqual(["it's 50%.pelm", 'latin.pelm']);
  expect(mine.read('clean.pelm')).toBe(`${request('b', 'GET')}\n${request('a', 'PUT')}`);
  const theirs = mine.git('rev-parse', 'MERGE_HEAD');
  expect(mine.read("it's 50%.pelm")).toBe(
    `<<<<<<< HEAD\n${request('a', 'POST')}=======\n${request('a', 'PUT')}>>>>>>> ${theirs}\n`,
  );
  expect(readFileSync(join(mine.folder, 'latin.pelm'), 'latin1')).toContain(
    `<<<<<<< HEAD\n    content: POST\n=======\n    content: PUT\n>>>>>>> ${theirs}\n`,
  );
});

test('a pull that rebases ends with the commits that resolve its conflicts', async () => {
  mine.git('config', 'pull.rebase', 'true');
  colleague.commit('theirs', { 'docs/a': 'theirs\n', '.gitignore': '*.log\n' });
  colleague.git('push');
  for (const subject of ['same', 'second\n\n#12']) mine.commit(subject, { 'docs/a': `${subject.length}\n` });
  mine.git('commit', '--amend', '--no-edit', '--author=Bo <bo@example.com>');
  await expect(git.pull()).rejects.toThrow('CONFLICT (');
  // The first says the same as theirs in the end, and is left out.
  for (const [text, message] of [
    ['theirs\n', 'same'],
    ['second again\n', 'second\n\n#12'],
  ] as const) {
    const status = await git.getStatus();
    expect(status).toMatchObject({ conflicted: ['docs/a'], current: null, prepared: { message } });
    // As the first request of a day does.
    mine.write({ 'docs/a': text, '.gitignore': withPelmorRules('*.log\n') });
    await git.stage(['docs/a']);
    expect(await git.getStatus()).toMatchObject({ conflicted: [], merging: true });
    await git.commit(message);
  }
  expect(await git.getStatus()).toMatchObject({ current: 'main', ahead: 1, behind: 0, merging: false });
  expect(mine.git('log', '--format=%an %s')).toBe('Bo second\nAda Tester theirs\nAda Tester first');
});

test('an exception typed in a rebase is put in order at once, unless the next commits change .gitignore', async () => {
  mine.git('config', 'pull.rebase', 'true');
  mine.commit('rules', { '.gitignore': withPelmorRules('1\n2\n3\n4\n5\n') });
  await git.push();
  for (const name of ['.gitignore', 'a']) {
    colleague.git('pull');
    const rules = colleague.read('.gitignore');
    colleague.commit('theirs', { '.gitignore': `theirs\n${rules}` });
    colleague.git('push');
    mine.commit('first', { '.gitignore': `ours\n${rules}` });
    mine.commit('second', { [name]: `ours\n${rules.replace('5', 'five')}` });
    await expect(git.pull()).rejects.toThrow('CONFLICT (');
    await git.saveResolvedFile('.gitignore', `both\n${rules}!${name}\n`);
    await git.commit('first');
    expect(await git.getStatus()).toMatchObject({ current: 'main', modified: name === 'a' ? [] : [name] });
    await git.push();
  }
});

test.each([
  ['a merge', 'false', ''],
  ['a rebase', 'true', '*.log\n'],
])('our own rules are in the way of neither %s nor a switch', async (_name, rebase, ignored) => {
  colleague.git('rm', '-q', '.gitignore');
  colleague.commit('without rules', ignored ? { '.gitignore': ignored } : {});
  colleague.git('push', 'origin', 'HEAD', 'HEAD:old');
  await git.pull();
  mine.git('config', 'pull.rebase', rebase);
  const rules = withPelmorRules(ignored);
  mine.write({ '.gitignore': rules });
  colleague.commit('rules', { '.gitignore': `*.tmp\n${rules}` });
  colleague.git('push');
  await git.pull();
  expect(await git.getStatus()).toMatchObject({ behind: 0, files: [] });
  await git.checkout('old');
  mine.write({ '.gitignore': rules });
  await git.stage(['.gitignore']);
  await git.checkout('main');
  expect(mine.read('.gitignore')).toBe(`*.tmp\n${rules}`);

  await git.checkout('old');
  mine.write({ '.gitignore': `${rules}mine\n` });
  await expect(git.checkout('main')).rejects.toThrow('would be overwritten');
  expect(mine.read('.gitignore')).toBe(`${rules}mine\n`);
});

test('our own rules are no longer in the way when a request writes them again meanwhile', async () => {
  mine.git('checkout', '-b', 'old');
  mine.git('rm', '-q', '.gitignore');
  mine.commit('without rules');
  const attempts: string[] = [];
  await withoutPelmorRules(mine.folder, async () => {
    if (attempts.push('') < 3) mine.write({ '.gitignore': withPelmorRules('') });
    mine.git('checkout', '-q', 'main');
  });
  expect(mine.git('branch', '--show-current')).toBe('main');
});

test('branches of a remote are checked out and branched from without losing or misdirecting anything', async () => {
  const theirs = colleague.commit('theirs');
  colleague.git('push', 'origin', 'HEAD:feature/x', 'HEAD:source');
  await git.fetchRemote();
  expect(await git.checkout('feature/x')).toEqual({
    activeBranch: 'feature/x',
    branches: ['feature/x', 'main', 'source'],
  });
  expect((await git.getStatus())?.tracking).toBe('origin/feature/x');
  mine.git('checkout', '-b', 'own-name', 'origin/feature/x');
  const pushed = mine.commit('for feature/x');
  expect(await git.push()).toEqual({ branch: 'feature/x' });
  expect(remote.git('rev-parse', 'feature/x')).toBe(pushed);
  await git.checkout('feature/x');
  const unpushed = mine.commit('unpushed');

  await git.createBranchFrom('topic', 'source');
  expect(await git.push()).toEqual({ branch: 'topic' });
  expect(remote.git('rev-parse', 'topic')).toBe(theirs);
  await git.checkout('origin/feature/x');
  expect(mine.git('rev-parse', 'HEAD')).toBe(unpushed);

  mine.write({ 'docs/a': 'edited' });
  await expect(git.checkout('docs')).rejects.toThrow('invalid reference');
  await expect(git.checkout('-f')).rejects.toThrow('no name that git can take');
  expect(mine.read('docs/a')).toBe('edited');
  await expect(git.createBranch('topic')).rejects.toThrow('already exists');

  await git.checkout(theirs);
  await expect(git.push()).rejects.toThrow('detached HEAD');
  await expect(git.pull()).rejects.toThrow('detached HEAD');
  mine.git('checkout', '-f');
  const lost = mine.commit('on no branch').slice(0, 7);
  const warning = core.next('toast:warning');
  await git.checkout('main');
  expect(await warning).toMatchObject([
    { title: 'You left 1 commit behind on no branch', description: expect.stringContaining(lost) },
  ]);
});

test('a branch stands against the remote branch of its name, and against nothing once that is gone', async () => {
  mine.git('branch', '--unset-upstream');
  mine.commit('second');
  expect(await git.getStatus()).toMatchObject({ published: true, tracking: 'origin/main', ahead: 1 });
  await git.pull();
  await git.createBranch('topic');
  await git.push();
  remote.git('branch', '-D', 'topic');
  await git.fetchRemote();
  expect(await git.getStatus()).toMatchObject({ published: false, outgoing: true, ahead: 1 });
});

test("fetching keeps what the user's own refspecs bring, and every tag", async () => {
  remote.git('update-ref', 'refs/pull/1/head', 'main');
  for (const refspec of ['+refs/pull/*/head:refs/remotes/origin/pr/*', '+refs/tags/*:refs/tags/*'])
    mine.git('config', '--add', 'remote.origin.fetch', refspec);
  mine.git('tag', 'own');
  mine.git('update-ref', 'refs/remotes/origin/gone', 'main');
  await git.fetchRemote({ automatic: true });
  await git.fetchRemote();
  expect(mine.git('for-each-ref', '--format=%(refname)', 'refs/remotes', 'refs/tags').split('\n')).toEqual([
    'refs/remotes/origin/main',
    'refs/remotes/origin/pr/1',
    'refs/tags/own',
  ]);
});

test('a branch that follows a local one is pulled from that', async () => {
  mine.git('branch', '--track', 'topic');
  const second = mine.commit('second');
  await git.checkout('topic');
  expect(await git.getStatus()).toMatchObject({ tracking: 'main', behind: 1 });
  await git.pull();
  expect(mine.git('rev-parse', 'HEAD')).toBe(second);
});

test('a fetch completes a shallow clone of a single branch, and the automatic one runs no hook', async () => {
  colleague.commit('second');
  colleague.git('push', 'origin', 'HEAD', 'HEAD:other');
  const shallow = remote.cloneTo(newFolder(), '--depth=1');
  shallow.write({ '.git/hooks/reference-transaction': '#!/bin/sh\ntouch marker\n' }, 0o755);
  await core.bridge.state.setActiveProject(shallow.folder);
  expect(await git.fetchRemote({ automatic: true })).toBe(true);
  expect((await git.getLog())?.all).toHaveLength(2);
  expect((await git.getBranches())?.branches).toEqual(['main', 'other']);
  expect(existsSync(join(shallow.folder, 'marker'))).toBe(false);
});

test('a partial clone shows old versions of files, unless its configuration names a program to get them', async () => {
  const second = colleague.commit('second', { 'docs/a': 'second\n' });
  colleague.git('push');
  remote.git('config', 'uploadpack.allowFilter', 'true');
  const partial = remote.cloneTo(newFolder(), '--filter=blob:none');
  await core.bridge.state.setActiveProject(partial.folder);
  partial.git('config', 'remote.origin.uploadpack', 'touch marker; git-upload-pack');
  expect(await git.getFileAtBranch(`${second}^`, 'docs/a')).toBeNull();
  expect(existsSync(join(partial.folder, 'marker'))).toBe(false);
  partial.git('config', '--unset', 'remote.origin.uploadpack');
  expect(await git.getCommitFiles(second)).toMatchObject([{ path: 'docs/a', insertions: 1, deletions: 1 }]);
  expect(await git.getFileAtBranch(`${second}^`, 'docs/a')).toBe('first\n');
});

test.each([
  ['remote.origin.uploadpack', 'touch marker; git-upload-pack'],
  ['remote.origin.url', 'ext::touch marker'],
])('a repository that names a program in %s runs it only when the user fetches', async (key, value) => {
  mine.git('config', 'protocol.ext.allow', 'always');
  mine.git('config', key, value);
  await git.fetchRemote({ automatic: true }).catch(() => {});
  expect(existsSync(join(mine.folder, 'marker'))).toBe(false);
  await git.fetchRemote().catch(() => {});
  expect(existsSync(join(mine.folder, 'marker'))).toBe(true);
});

test('servers that never answer hold up neither status nor commit, and their password is never told', async () => {
  const sockets: Socket[] = [];
  const server = createServer((socket) => sockets.push(socket.resume())).listen(0, '127.0.0.1');
  await once(server, 'listening');
  const host = `127.0.0.1:${(server.address() as AddressInfo).port}`;
  await git.setRemoteUrl(`http://ada:s3cret@${host}/x.git`);
  expect(await git.getRemoteUrl()).toBe(`http://***:***@${host}/x.git`);
  const automatic = git.fetchRemote({ automatic: true }).catch(() => 'ended');
  await expect.poll(() => sockets.length, { timeout: 10_000 }).toBe(1);
  const hanging = Promise.allSettled([git.fetchRemote(), git.pull(), git.push()]);
  expect(await automatic).toBe('ended');
  await expect
    .poll(() => sockets.map(({ closed }) => closed), { timeout: 10_000 })
    .toEqual([true, false, false, false]);
  mine.write({ b: '' });
  await git.stage(['b']);
  await git.commit('meanwhile');
  expect((await git.getStatus())?.ahead).toBe(1);
  for (const socket of sockets) socket.destroy();
  server.close();
  await hanging;
});

test('what is begun on one branch ends there, and keeps the files, whatever the user does next', async () => {
  const later = (command: string) => `sleep 0.7; ${command}`;
  mine.write({ '.git/info/attributes': 'slow filter=slow\n', slow: 'mine\n' });
  mine.git('config', 'filter.slow.clean', later('cat'));
  mine.git('config', 'remote.origin.uploadpack', later('git-upload-pack'));
  mine.git('config', 'remote.origin.receivepack', later('git-receive-pack'));
  mine.git('branch', 'other');
  const subjects = (repository: TestRepository, branch: string) =>
    repository.git('log', '--format=%s', branch).split('\n');

  await Promise.all([git.stage(['slow']), git.commit('For main'), git.checkout('other')]);
  expect(subjects(mine, 'main')).toEqual(['For main', 'first']);
  expect(subjects(mine, 'other')).toEqual(['first']);

  mine.git('config', '--unset', 'filter.slow.clean');
  mine.commit('For other', { b: '' });
  await git.checkout('main');
  await Promise.all([git.push(), git.checkout('other')]);
  expect(subjects(remote, 'main')).toEqual(['For main', 'first']);

  colleague.git('pull');
  colleague.commit('Theirs', { 'docs/a': 'theirs\n' });
  colleague.git('push');
  await git.checkout('main');
  await Promise.all([git.pull(), git.checkout('other')]);
  expect(subjects(mine, 'main')).toEqual(['Theirs', 'For main', 'first']);
  expect(subjects(mine, 'other')).toEqual(['For other', 'first']);

  await git.checkout('main');
  const undone = mine.commit('Undone', { c: 'kept' });
  await Promise.all([git.pull(), git.uncommit(undone)]);
  expect(mine.read('c')).toBe('kept');
});

test('what the user asks for changes only the branch and the commit that showed', async () => {
  const scope = { project: mine.folder, branch: 'main' };
  const shown = createBridge(withScope(core.window.page.connection, () => scope)).git;
  const last = mine.commit('For main');
  await git.createBranch('experiment');
  await expect(shown.pull()).rejects.toThrow('on "experiment" by now');
  await expect(shown.uncommit(last)).rejects.toThrow('on "experiment" by now');
  await shown.push();
  expect(remote.git('for-each-ref', '--format=%(refname:short) %(subject)')).toBe('main For main');
  mine.git('branch', '--move', 'main', 'renamed');
  await expect(shown.push()).rejects.toThrow('on "experiment" by now');
  mine.git('branch', '--move', 'renamed', 'main');

  colleague.git('pull');
  const theirs = colleague.commit('Theirs');
  colleague.git('push');
  await git.checkout('main');
  const [, undoing] = await Promise.allSettled([shown.pull(), shown.uncommit(last)]);
  expect(undoing).toMatchObject({ reason: { message: expect.stringContaining('Nothing was undone') } });
  expect(mine.git('rev-parse', 'HEAD')).toBe(theirs);
});

test('pulled documents hold a section that both have moved once, and no conflict about two first saves', async () => {
  const block = (type: string, uid: string) =>
    `\`\`\`pelm\n---\ntype: ${type}\nattrs:\n  uid: ${uid}\n---\n\`\`\`\n`;
  const written = (...ids: number[]) =>
    ids.map((id) => `${block('request-separator', `s${id}`)}\n${block('request', `r${id}`)}`).join('\n');
  const saved = (time: number) => `---\nversion: 1.0.0\ngeneratedAt: ${time}\n---\n\nWords\n`;
  colleague.commit('base', { 'moved.pelm': written(1, 2, 3, 4), 'saved.pelm': 'Words\n' });
  colleague.git('push');
  await git.pull();
  colleague.commit('theirs', { 'moved.pelm': written(2, 1, 3, 4), 'saved.pelm': saved(1) });
  colleague.git('push');
  mine.commit('ours', { 'moved.pelm': written(2, 3, 4, 1), 'saved.pelm': saved(2) });
  await git.pull();
  expect(mine.read('moved.pelm')).toBe(written(2, 3, 4, 1));
  expect(mine.read('saved.pelm')).toBe(saved(2));
  expect(mine.git('status', '--porcelain')).toBe('');
});

test('after merges in both directions, a pull asks about a deleted request, and about nothing else', async () => {
  const request = (uid: string, method = 'GET') =>
    `\`\`\`pelm\n---\ntype: request\nattrs:\n  uid: ${uid}\ncontent:\n  - type: method\n    content: ${method}\n---\n\`\`\`\n`;
  const texts = (...requests: string[]) => ({ 'a.pelm': requests.join('\n') });
  const [old, kept, edited] = [request('old'), request('kept'), request('old', 'PUT')];
  const [apples, pears] = [request('apples'), request('pears')];
  colleague.commit('base', texts(old, kept));
  colleague.git('push');
  await git.pull();
  const ours = mine.commit('ours', texts(kept, apples));
  const theirs = colleague.commit('theirs', texts(edited, kept, pears));
  mine.git('fetch', colleague.folder);
  colleague.git('fetch', mine.folder);
  mine.git('merge', '--no-commit', '-s', 'ours', theirs);
  colleague.git('merge', '--no-commit', '-s', 'ours', ours);
  mine.commit('merged', texts(kept, apples, pears));
  colleague.commit('merged', texts(edited, request('kept', 'PUT'), apples, pears));
  colleague.git('push');
  await expect(git.pull()).rejects.toThrow('CONFLICT (');
  const incoming = mine.git('rev-parse', 'MERGE_HEAD');
  expect(mine.read('a.pelm')).toBe(
    `<<<<<<< HEAD\n=======\n${edited}\n>>>>>>> ${incoming}\n${request('kept', 'PUT')}\n${apples}\n${pears}`,
  );
});
