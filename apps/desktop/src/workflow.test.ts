/*
 * Runs one long scenario against a started core: it opens a project, handles tabs, reads, writes,
 * renames and moves files through the bridge, and checks the results on disk, in git and in
 * events. Setup builds a small git repository with one uncommitted edit. The single test then
 * works through it stage by stage, so each stage depends on the files, tabs and names that the
 * earlier ones left behind. Effects that arrive in their own time are polled or awaited as events.
 */
import { execFileSync } from 'node:child_process';
import { mkdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { FileWatchEvent, PanelTab } from '@pelmor/contract';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { startTestCore, type TestCore } from './testing/startTestCore';

let core: TestCore;
let project: string;
const at = (path: string) => join(project, path);
/**
 * The identity is given with the call, so commits work on a machine where git has no user set up.
 */
const git = (...args: string[]) =>
  execFileSync('git', ['-c', 'user.name=a', '-c', 'user.email=a@b', ...args], { cwd: project });

/**
 * Serves both as the content written to start.pelm and as the text expected after the moves, so it
 * has to match what the core writes down to the last newline.
 */
const linkTo = (path: string) =>
  `\`\`\`pelm\n---\ntype: linkedFile\nattrs:\n  originalFile: ${path}\n---\n\`\`\`\n`;

beforeAll(async () => {
  core = await startTestCore();
  project = join(core.folder, 'shop');
  await mkdir(at('api'), { recursive: true });
  await writeFile(at('api/login.pelm'), '# Login\n');
  await writeFile(at('start.pelm'), linkTo('api/login.pelm'));
  await writeFile(at('notes.txt'), 'one');
  git('init', '-q', '-b', 'main');
  git('add', '.');
  git('commit', '-q', '-m', 'first');
  // The edit after the commit is what makes git report `M` for notes.txt further down.
  await writeFile(at('notes.txt'), 'two');
});
afterAll(() => core.close());

test('a page works on a project through the bridge alone', async () => {
  const { state, files, tab } = core.bridge;
  // Asked for before the project opens, since an event sent during that call could otherwise be
  // missed.
  const opened = core.next('folder:opened');
  core.shell.chosenPaths.push([project]);
  expect(await state.openProject()).toBe(project);
  expect(await opened).toEqual([{ path: project }]);
  // Awaited only before the outside edits below, so that those begin after a first git:changed has
  // come in.
  const isWatched = core.next('git:changed');

  // The tree, with what git says of each file.
  const shown = async () => {
    const { children = [] } = (await files.tree(project)) ?? {};
    // Leaves out `.git`, which lies in the project folder too.
    return children
      .filter(({ name }) => !name.startsWith('.'))
      .map(({ name, git: mark }) => `${name} ${(mark?.working_dir ?? '').trim()}`.trim());
  };
  await expect.poll(shown, { timeout: 5000 }).toEqual(['api', 'notes.txt M', 'start.pelm']);
  expect(await files.expandDir(at('api'))).toMatchObject([{ name: 'login.pelm', type: 'file' }]);

  // Tabs.
  const document = (name: string): PanelTab => ({
    id: name,
    type: 'document',
    title: name.split('/').at(-1) ?? name,
    source: at(name),
    directory: null,
  });
  const tabs = async () => {
    const panel = await state.getPanelTabs('main');
    return panel.tabs?.map(({ id, title }) => (id === panel.activeTabId ? `${title}*` : title)).join(' ');
  };
  for (const name of ['api/login.pelm', 'start.pelm', 'notes.txt']) {
    await state.addPanelTab('main', document(name));
    await tab.activate('main', name);
  }
  // The same source under another id adds nothing: the answer names the tab that already shows the
  // file.
  expect(await state.addPanelTab('main', { ...document('notes.txt'), id: 'again' })).toMatchObject({
    tabId: 'notes.txt',
    alreadyExists: true,
  });
  const { tabs: inOrder } = await state.getPanelTabs('main');
  await state.reorderTabs('main', inOrder?.toReversed() ?? []);
  expect(await tabs()).toBe('notes.txt* start.pelm login.pelm');
  // This closes the active tab, which stands first, and its neighbour start.pelm becomes the
  // active one.
  await state.closePanelTab('main', 'notes.txt');
  expect(await tabs()).toBe('start.pelm* login.pelm');

  // Files, read and written.
  expect(await tab.getContent(document('api/login.pelm'))).toMatchObject({ content: '# Login\n' });
  await files.write(at('api/login.pelm'), '# Sign in\n', 'api/login.pelm');
  expect(await files.read(at('api/login.pelm'))).toBe('# Sign in\n');

  // A new name and a new place: links and tabs follow.
  core.shell.answers.push('Update references', 'Update references');
  // The new name carries no extension, yet the file becomes `sign in.pelm`, as the move below
  // shows. The rename and the move use up one queued answer each.
  await expect(files.rename(at('api/login.pelm'), 'sign in')).resolves.toMatchObject({ success: true });
  await files.createDirectory(project, 'users');
  await expect(files.move([at('api/sign in.pelm')], at('users'))).resolves.toMatchObject({ success: true });
  expect(await readFile(at('start.pelm'), 'utf8')).toBe(linkTo('users/sign in.pelm'));
  expect(await tabs()).toBe('start.pelm* sign in.pelm');
  expect((await state.getPanelTabs('main')).tabs?.[1]?.source).toBe(at('users/sign in.pelm'));

  // What other programs do.
  await isWatched;
  const changed: string[] = [];
  core.window.page.connection.on('file:changed', ({ path }: FileWatchEvent) => changed.push(path));
  await writeFile(at('notes.txt'), 'three');
  await expect.poll(() => changed, { timeout: 5000 }).toContain(at('notes.txt'));
  const committed = core.next('git:changed');
  git('add', '.');
  git('commit', '-q', '-m', 'second');
  expect(await committed).toMatchObject([{ project }]);
  // The commit clears the `M`, so notes.txt now stands without a mark.
  await vi.waitFor(async () => expect(await shown()).toEqual(['api', 'users', 'notes.txt', 'start.pelm']), {
    timeout: 10_000,
  });
}, 30_000);
