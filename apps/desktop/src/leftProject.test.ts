/*
 * Checks that a change lands in the project it was called in, even if another project shows by the
 * time it is carried out. A template project with its remote is built once, and each channel gets
 * two copies of it, `left` and `shown`. The call is made in `left` and held back through the hold
 * file, the active project is switched to `shown`, and then the call is let go. Snapshots from
 * before and after must be equal for `shown` and differ for `left`.
 */
import { cpSync, existsSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, join, relative } from 'node:path';
import type { ArgsOf, ChangeNames, Channels, FileContextTarget } from '@pelmor/contract';
import { withPelmorRules } from '@pelmor/engine/node';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { startTestCore, type TestCore } from './testing/startTestCore';
import { TestRepository } from './testing/TestRepository';

vi.setConfig({ testTimeout: 60_000, hookTimeout: 60_000 });

/**
 * The channels that the contract declares as changing a project; the table of calls needs an entry
 * for each.
 */
type Change = ChangeNames<Channels> & keyof Channels;
/**
 * Makes an absolute path in the left project; an empty string gives the project's folder itself.
 */
type At = (path: string) => string;

const target = (path: string): FileContextTarget => ({ path, type: 'file', name: basename(path) });
/**
 * Refers to one.pelm, so that renaming or moving that file raises the question about updating
 * references.
 */
const link = '```pelm\n---\ntype: linkedFile\nattrs:\n  originalFile: one.pelm\n---\n```\n';
const search = { query: 'changed', replacement: 'replaced' };

/** What is asked for while the one project shows. A channel that is missing here doesn't compile. */
const calls: { [Name in Change]: (at: At) => ArgsOf<Channels[Name]> } = {
  'git:checkout': () => ['other'],
  'git:createBranch': () => ['new'],
  'git:createBranchFrom': () => ['new', 'other'],
  'git:updateGitignore': (at) => [['x'], at('')],
  'git:clone': (at) => [at('../remote'), {}],
  'git:initialize': () => [],
  'git:stage': () => [['two.txt']],
  'git:unstage': () => [['one.txt']],
  'git:commit': () => ['Message'],
  'git:uncommit': (at) => [new TestRepository(at('')).git('rev-parse', 'HEAD')],
  'git:discard': () => [['two.txt']],
  'git:add-remote': () => ['origin', 'https://example.com/x.git'],
  'git:pushBranch': () => [],
  'git:pull': () => [],
  'git:fetch': () => [],
  'git:setRemoteUrl': () => ['https://example.com/x.git'],
  'git:removeRemote': () => [],
  'git:stash': () => [],
  'git:stashPop': (at) => [new TestRepository(at('')).git('rev-parse', 'stash')],
  'git:resolveConflict': () => ['merged.txt', 'current'],
  'git:saveResolvedFile': () => ['merged.txt', 'resolved'],
  'git:resolveBinaryConflict': () => ['merged.txt', 'incoming'],
  'git:selectRepo': (at) => [at('inner')],
  'env:setActive': () => ['prod'],
  'env:setActiveProfile': () => ['staging'],
  'env:saveYamlTrees': () => [{ publicTree: { saved: {} }, privateTree: {} }],
  'env:saveEdits': () => [{ edits: [{ id: 'dev', path: ['dev'], variables: { a: null } }] } as never],
  'env:merge': () => [[{ path: ['dev'], publicVars: { merged: '1' }, privateVars: { secret: '2' } }]],
  'env:createProfile': () => ['new'],
  'env:deleteProfile': () => ['staging'],
  'env:renameProfile': () => [{ oldName: 'staging', newName: 'renamed' }],
  'env:extend-env-files': () => [{ comment: '', variables: [{ key: 'b', value: '2' }] }],
  'variables:set': () => ['b', 2],
  'variables:writeVariables': () => [{}],
  'variables:mergeVariables': () => [{ b: 2 }],
  'variables:deleteKey': () => ['a'],
  'files:write': (at) => [at('one.pelm'), 'new'],
  'files:writeMany': (at) => [[{ path: at('new.txt'), text: 'new' }]],
  'files:appendChunk': (at) => [at('one.pelm'), 'new', true, true],
  'files:create-pelm': (at) => [at(''), 'new'],
  'files:create': (at) => [at(''), 'new'],
  'files:createDirectory': (at) => [at(''), 'new'],
  'files:createInheritedConfig': (at) => [at('inner')],
  'files:drop': (at) => [at(''), 'new', new Uint8Array(1)],
  'files:dropFolder': (at) => [at(''), at('../remote')],
  'files:delete': (at) => [at('one.txt')],
  'files:deleteDirectory': (at) => [at('inner')],
  'files:bulkDelete': (at) => [[target(at('one.txt'))]],
  'files:deleteItems': (at) => [[target(at('one.txt'))]],
  'files:rename': (at) => [at('one.pelm'), 'renamed.pelm'],
  'files:move': (at) => [[at('one.pelm')], at('inner')],
  'files:moveForce': (at) => [[{ dragId: at('one.pelm'), targetPath: at('two.txt'), fileName: 'one.pelm' }]],
  'files:replaceMatch': (at) => [{ ...search, path: at('two.txt'), line: 1, col: 1 } as never],
  'files:replaceInFiles': (at) => [{ ...search, paths: [at('two.txt')] } as never],
  'state:renameFile': (at) => [at('one.pelm'), 'renamed.pelm'],
  'file:duplicate': (at) => [at('one.pelm'), 'renamed.pelm'],
  'mcp:initialize': () => [],
  'mcp:disable': () => [],
};

/**
 * The template ends with a staged and an unstaged change, and git refuses to merge over a changed
 * index. The reset clears them before the merge of three differing texts leaves merged.txt in
 * conflict.
 */
const merged = (repository: TestRepository) => {
  repository.git('reset', '-q', '--hard');
  repository.merge({ 'merged.txt': ['base', 'ours', 'theirs'] });
};
/** What a call needs beyond the project below; both projects have it. */
const preparations: Partial<Record<Change, (repository: TestRepository) => void>> = {
  'git:initialize': ({ folder }) => rmSync(join(folder, '.git'), { recursive: true }),
  'git:add-remote': (repository) => repository.git('remote', 'remove', 'origin'),
  'git:pull': (repository) => {
    // The remote takes the second commit and the local branch then steps back by one, so the pull
    // has exactly that commit to bring.
    repository.git('push', '-q');
    repository.git('reset', '-q', '--hard', 'HEAD~1');
  },
  'git:fetch': (repository) => repository.git('update-ref', '-d', 'refs/remotes/origin/main'),
  'git:stashPop': (repository) => repository.git('stash'),
  'git:resolveConflict': merged,
  'git:saveResolvedFile': merged,
  'git:resolveBinaryConflict': merged,
  'mcp:disable': (repository) => repository.write({ '.mcp.json': '{"mcpServers":{"pelmor-mcp":{}}}' }),
};

/**
 * The button to choose in the question that a call raises. A channel listed here must also name
 * the left project in that question, which the end of the test checks.
 */
const answers: Partial<Record<Change, string[]>> = {
  'git:discard': ['Discard'],
  'files:delete': ['Delete'],
  'files:deleteDirectory': ['Delete'],
  'files:bulkDelete': ['Delete'],
  'files:deleteItems': ['Delete'],
  'files:rename': ['Update references'],
  'files:move': ['Update references'],
  'files:moveForce': ['Update references'],
  'state:renameFile': ['Update references'],
  'file:duplicate': ['Update references'],
};

/**
 * One core serves all the cases, so each has to leave no held calls or shown messages to the next.
 */
let core: TestCore;

/** One project with all that a call may change, and its remote. */
function createTemplate(folder: string): void {
  // The steps build on each other: what is pushed, committed, staged and merely written at the end
  // gives the different git calls something to change.
  const repository = TestRepository.create(join(folder, 'project'));
  repository.write({
    '.gitignore': withPelmorRules(''),
    '.pelmor/env-public.yaml': 'dev:\n  variables:\n    a: "1"\nprod: {}\n',
    '.pelmor/env-staging-public.yaml': 'dev: {}\n',
    '.pelmor/env-staging-private.yaml': 'dev:\n  variables:\n    key: secret\n',
    '.pelmor/.process.env.json': '{"__global__":{"a":1}}',
    'one.pelm': '# One\n',
    'links.pelm': link,
    'one.txt': 'one',
    'two.txt': 'two',
  });
  repository.commit('First');
  // Stays at the first commit, so checking it out differs from staying on main, which gets a
  // second one.
  repository.git('branch', 'other');
  TestRepository.create(join(folder, 'remote'), '--bare');
  // A relative address, so each copy of the template talks to the remote copied along with it and
  // not to a shared one.
  repository.git('remote', 'add', 'origin', '../remote');
  repository.git('push', '-q', '-u', 'origin', 'main');
  // A repository within the project, for the calls that choose another repository or work in a
  // subfolder. The exclude rule keeps it out of the outer repository's untracked files.
  TestRepository.create(join(folder, 'project/inner')).commit('Inner', { 'inner.txt': 'inner' });
  repository.write({ '.git/info/exclude': 'inner\n' });
  // Not pushed, so main is one commit ahead of origin and a push has something to send.
  repository.commit('Second', { 'second.txt': 'second' });
  // Staged, for unstaging and committing; the change to two.txt below stays unstaged, for staging
  // and discarding.
  repository.write({ 'one.txt': 'one changed' });
  repository.git('add', 'one.txt');
  repository.write({ 'two.txt': 'changed' });
}

/** Written by reading too, or beside what the other files say. */
const VOLATILE = /(^|\/)(objects|logs|hooks|info|index|COMMIT_EDITMSG|ORIG_HEAD|FETCH_HEAD)(\/|$)/;

/**
 * The index file itself is passed over as volatile, because git rewrites it on mere reads. This
 * lists the mode, blob and path of each entry instead. Without a .git folder, as before
 * 'git:initialize', there is nothing to ask.
 */
const listStaged = (cwd: string): string =>
  existsSync(join(cwd, '.git')) ? new TestRepository(cwd).git('ls-files', '--stage') : '';

/** All that belongs to a project: its files and commits, what is staged, its remote, and the window's choices. */
async function contentsOf(folder: string): Promise<unknown> {
  // The folder holds the project and its remote, so a push shows up as a changed ref in the
  // remote. Folders are entered with `false`, which makes a new empty one count as a change. As
  // latin1 each byte becomes one character, so binary files compare exactly too.
  const entries = readdirSync(folder, { recursive: true, withFileTypes: true })
    .map((entry) => ({ path: relative(folder, join(entry.parentPath, entry.name)), isFile: entry.isFile() }))
    .filter(({ path }) => !VOLATILE.test(path))
    .map(({ path, isFile }) => [path, isFile && readFileSync(join(folder, path), 'latin1')]);
  const project = join(folder, 'project');
  // Some calls change no file of the project but only what the window has chosen for it. A project
  // without an entry yet gives undefined for all three.
  const { activeEnv, activeProfile, selectedGitRepo } =
    (await core.bridge.state.get()).directories[project] ?? {};
  return {
    files: Object.fromEntries(entries),
    staged: listStaged(project),
    choices: [activeEnv, activeProfile, selectedGitRepo],
  };
}

beforeAll(async () => {
  const folder = mkdtempSync(join(tmpdir(), 'pelmor-left-'));
  // holdCalls reads this variable once, when its module loads, so it is set before the core
  // starts.
  vi.stubEnv('PELMOR_HOLD', join(folder, 'hold.json'));
  core = await startTestCore({ folder });
  // Deletes at once, so that a deletion shows in the snapshots and nothing reaches the system's
  // trash.
  core.shell.trash = async (path) => rmSync(path, { recursive: true });
  createTemplate(join(folder, 'template'));
});
afterAll(async () => {
  vi.unstubAllEnvs();
  await core.close();
});

test.each(Object.keys(calls) as Change[])('%s changes the project that it was called in', async (channel) => {
  // A colon can't stand in a Windows file name: 'git:stage' works in the folder 'git-stage'.
  const folder = join(core.folder, channel.replace(':', '-'));
  const [left, shown] = [join(folder, 'left'), join(folder, 'shown')];
  for (const copy of [left, shown]) {
    cpSync(join(core.folder, 'template'), copy, { recursive: true });
    preparations[channel]?.(new TestRepository(join(copy, 'project')));
  }
  const { state, ipc } = core.bridge;
  // A held call reads the file again about every 20 ms, so writing it anew changes the waiting
  // time of calls already under way.
  const hold = (times: Record<string, number>) =>
    writeFileSync(join(core.folder, 'hold.json'), JSON.stringify(times));
  // Taken after the preparations, so a difference later on comes from the call alone.
  const before = await Promise.all([left, shown].map(contentsOf));

  await state.setActiveProject(join(left, 'project'));
  // As long as the test's own timeout, so the call can't run before the file is emptied below.
  hold({ [channel]: 60_000 });
  // Takes the place of the first queued answer; for a channel without a question it only removes
  // one that is left over.
  core.shell.answers.splice(0, 1, ...(answers[channel] ?? []));
  // Not awaited, as it can't finish while it is held. Its arguments are worked out now, so a
  // commit such as HEAD is read from the left project before the switch.
  const call = ipc.invoke(channel, ...(calls[channel]((path) => join(left, 'project', path)) as never));
  await state.setActiveProject(join(shown, 'project'));
  // No channel is named any more, so the held call goes on at its next look at the file, with the
  // other project showing.
  hold({});
  await call;

  // Both checks are needed: the first alone would pass for a call that did nothing, the second
  // alone for one that changed both projects.
  expect(await contentsOf(shown)).toEqual(before[1]);
  expect(await contentsOf(left)).not.toEqual(before[0]);
  // Taking the messages out also empties the list for the next case.
  const [question] = core.shell.shownMessages.splice(0);
  if (answers[channel]) expect(question?.detail).toContain(`the project ${join(left, 'project')}.`);
});
