/*
 * Changes real files and a real git repository under a running core and checks which events reach
 * the window's page. Handlers turn each event into a line of channel and relative path in `heard`,
 * which the tests poll. The list is emptied before each test but the disk isn't: the tests share
 * one project, so their order matters and each must leave the repository in its place.
 */
import { execFileSync } from 'node:child_process';
import { mkdir, rename, rm, writeFile } from 'node:fs/promises';
import { dirname, join, relative } from 'node:path';
import type { FileWatchEvent } from '@pelmor/contract';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { startTestCore, type TestCore } from '../testing/startTestCore';

let core: TestCore;
let project: string;
let heard: string[] = [];
/**
 * Reads the variable at each poll, so it also sees the new array after `heard = []`.
 */
const eventually = () => expect.poll(() => heard, { timeout: 8000 });
const at = (path: string) => join(project, path);
/**
 * Brings its own name and mail, so that a commit also works where git has none configured. A
 * failing command throws and ends the test.
 */
const git = (...args: string[]) =>
  execFileSync('git', ['-c', 'user.name=a', '-c', 'user.email=a@b', ...args], {
    cwd: project,
    stdio: 'pipe',
  });

beforeAll(async () => {
  core = await startTestCore();
  // `build` is among the names that are never watched. If parts above the project counted, no test
  // here would hear of a file.
  project = join(core.folder, 'build', 'shop');
  // What exists before the watch begins raises no `file:new`, so later writes to these files count
  // as changes.
  for (const folder of ['.pelmor', 'node_modules', 'api']) await mkdir(at(folder), { recursive: true });
  await writeFile(at('a.pelm'), 'one');
  await writeFile(at('.env'), 'A=1');
  await writeFile(at('.pelmor/env-public.yaml'), '');
  git('init', '-b', 'main');
  for (const channel of [
    'file:new',
    'file:changed',
    'file:delete',
    'document:changed',
    'env:changed',
    'pelmor:yaml-changed',
    'git:changed',
  ]) {
    core.window.page.connection.on(channel, ({ path }: FileWatchEvent) =>
      heard.push(`${channel} ${relative(project, path)}`),
    );
  }
  await core.bridge.state.setActiveProject(project);
  // The upkeep of .gitignore is the first thing that a ready watcher does.
  await vi.waitFor(
    () => {
      // Both must have come before the first test, which compares the whole list: a late event
      // from the start would be one too many.
      expect(heard).toContain('file:new .gitignore');
      expect(heard).toContainEqual(expect.stringContaining('git:changed'));
    },
    { timeout: 5000 },
  );
});
beforeEach(() => {
  heard = [];
});
afterAll(() => core.close());

test.each([
  ['a.pelm', 'two', ['document:changed a.pelm', 'file:changed a.pelm']],
  ['.env', 'A=2', ['env:changed .env']],
  [
    '.pelmor/env-public.yaml',
    'a: 1',
    ['pelmor:yaml-changed .pelmor/env-public.yaml', 'file:changed .pelmor/env-public.yaml'],
  ],
  ['api/new.txt', '', ['file:new api/new.txt']],
])('another program changes %s', async (path, text, expected) => {
  // Must raise nothing: the comparison below is with the whole list, so an event for this file
  // would make it fail.
  await writeFile(at('node_modules/x.txt'), text);
  await writeFile(at(path), text);
  await eventually().toEqual(expected);
});

test('what a window shows is followed in any folder', async () => {
  const files = ['build/a.pelm', '1/2/3/4/5/6/7/b.pelm', '1/2/3/4/5/6/c.pelm'];
  for (const file of files) {
    await mkdir(dirname(at(file)), { recursive: true });
    await writeFile(at(file), 'one');
  }
  // Shows the folder of `c.pelm`, six levels down and so one beyond the reach of the project's own
  // watcher. The tabs opened next do the same for the other two files, in `build` and seven levels
  // down.
  await core.bridge.files.expandDir(at('1/2/3/4/5/6'));
  for (const [id, file] of files.slice(0, 2).entries())
    await core.bridge.tab.getContent({ id: `${id}`, type: 'document', title: '', source: at(file) });
  // It takes a moment until they are watched.
  await new Promise((resolve) => setTimeout(resolve, 300));
  for (const file of files) await writeFile(at(file), 'another branch');
  for (const file of files) await eventually().toContain(`document:changed ${file}`);
});

test("the core's own writes are silent, and another program's right after them are not", async () => {
  await core.bridge.files.write(at('a.pelm'), 'mine');
  await new Promise((resolve) => setTimeout(resolve, 300));
  expect(heard).toEqual([]);
  // The two writes come so close together that the watcher may see them as one change, which must
  // still count as the other program's.
  await core.bridge.files.write(at('a.pelm'), 'mine again');
  await writeFile(at('a.pelm'), 'theirs');
  await eventually().toContain('document:changed a.pelm');
});

test('a document whose blocks no longer parse is told', async () => {
  // Asked for before the write, so that a toast that comes quickly isn't missed.
  const warning = core.next('toast:warning');
  const block = (yaml: string) => `\`\`\`pelm\n---\n${yaml}\n---\n\`\`\`\n`;
  // The second block opens a YAML list and never closes it; the other two parse, hence "1 of 3".
  await writeFile(at('a.pelm'), block('type: request') + block('type: [') + block('type: url'));
  expect((await warning)[0]).toMatchObject({ description: expect.stringContaining('1 of 3 block(s)') });
});

test('a folder that is replaced is followed again', async () => {
  await writeFile(at('api/kept.txt'), 'one');
  await eventually().toContain('file:new api/kept.txt');
  heard = [];
  // As a change of branch does it.
  execFileSync('sh', ['-c', 'rm -r api && mkdir api && echo two > api/kept.txt'], { cwd: project });
  // Not a delete and a new file: `api` is a folder before and after, so its known entries are kept
  // and `kept.txt` is compared with how it looked before.
  await eventually().toContain('file:changed api/kept.txt');
  await writeFile(at('api/next.txt'), '');
  await eventually().toContain('file:new api/next.txt');
});

test('a project that is deleted is followed again once it is made anew, or back', async () => {
  // First an empty folder is made in the project's place, then the real one is moved back, with
  // the repository that later tests need.
  const bringBack = [() => mkdir(project), () => rename(`${project}-away`, project)];
  await rename(project, `${project}-away`);
  for (const [index, act] of bringBack.entries()) {
    // The path ends in nothing after the space, because the project relative to itself is an empty
    // string.
    await eventually().toContain('file:delete ');
    // Without this, the `file:new ` of the first round would satisfy the second.
    heard = [];
    await act();
    await eventually().toContain('file:new ');
    await writeFile(at(`back${index}.txt`), '');
    await eventually().toContain(`file:new back${index}.txt`);
    // Clears the place for the rename and causes the delete that the second round waits for.
    if (index === 0) await rm(project, { recursive: true });
  }
});

test('a project is followed when a folder above it is replaced', async () => {
  const above = dirname(project);
  // The project's own folder isn't touched by this, so it is noticed by the check that looks at
  // the root each second and finds another inode.
  await rename(above, `${above}-away`);
  await mkdir(project, { recursive: true });
  await eventually().toContain('file:delete a.pelm');
  await writeFile(at('new.txt'), '');
  await eventually().toContain('file:new new.txt');
  await rm(above, { recursive: true });
  await rename(`${above}-away`, above);
  await eventually().toContain('file:new a.pelm');
});

test('one commit is one event, also in a worktree', async () => {
  git('add', '.');
  git('commit', '-m', 'first');
  const ofGit = () => heard.filter((event) => event.startsWith('git:changed'));
  await expect.poll(ofGit, { timeout: 5000 }).toHaveLength(1);

  // A worktree's `.git` is a file that points into the main repository, so its index lies in
  // `.git/worktrees/worktree`, outside the watched folder.
  const worktree = join(core.folder, 'worktree');
  git('worktree', 'add', worktree, '-b', 'side');
  await core.bridge.state.setActiveProject(worktree);
  await expect.poll(() => core.bridge.git.listRepos()).toMatchObject({ repos: [{ branch: 'side' }] });
  let count = 0;
  // It takes a moment until the worktree's own git folder is watched.
  const addFile = async () => {
    // A new file for each poll gives git something to add, so that one change of the index falls
    // after the watch began.
    count += 1;
    await writeFile(join(worktree, `${count}.txt`), '');
    execFileSync('git', ['add', '.'], { cwd: worktree });
    return heard;
  };
  await expect
    .poll(addFile, { timeout: 10_000, interval: 1000 })
    .toContainEqual(expect.stringMatching('git:changed .*worktrees/worktree/index'));
});

test('a repository that a terminal makes in an open project ignores the private files', async () => {
  const folder = join(core.folder, 'late');
  await mkdir(folder);
  await core.bridge.state.setActiveProject(folder);
  let count = 0;
  // It takes a moment until the folder is watched.
  const addFile = async () => {
    count += 1;
    await writeFile(join(folder, `${count}.txt`), '');
    return heard;
  };
  // Paths are relative to the first project, so this one reads `../../late/1.txt`.
  await expect
    .poll(addFile, { timeout: 10_000, interval: 500 })
    .toContainEqual(expect.stringMatching('file:new .*late'));
  // Only now, when the folder is surely watched: the new `.git` has to be noticed while the
  // watcher runs, not at its start.
  execFileSync('git', ['init', '-q'], { cwd: folder });
  await eventually().toContainEqual(expect.stringMatching('file:new .*late/.gitignore'));
});
