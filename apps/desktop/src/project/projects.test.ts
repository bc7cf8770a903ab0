/*
 * Tests projects, their tabs and their windows from the page's side, through the bridge of a
 * started core. One core serves all the tests, so windows and known projects carry over from one
 * to the next; each test therefore makes folders with names of its own and checks for single
 * projects instead of the whole list. Dialog answers are queued in `chosenPaths` before the call
 * that opens the dialog. Where a result shows up only later, the tests poll for it or wait for an
 * event.
 */
import { mkdir, readFile, rename, symlink, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { ActiveStateTab } from '@pelmor/contract';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { startTestCore, type TestCore } from '../testing/startTestCore';
import { checkPelmFileBlocks } from '../watcher/checkDocument';

let core: TestCore;
beforeAll(async () => {
  core = await startTestCore();
});
afterAll(() => core.close());

/**
 * Without a marker only the `.pelmor` folder is made. Such a folder can still be opened, but it
 * isn't found by a search of the projects folder.
 */
async function makeProject(name: string, marker?: object): Promise<string> {
  const folder = join(core.folder, name);
  await mkdir(join(folder, '.pelmor'), { recursive: true });
  if (marker) await writeFile(join(folder, '.pelmor/.pelmor-projects'), JSON.stringify(marker));
  return folder;
}

test('a lock keeps the recorded name, and protects all but the own folder of the project', async () => {
  const { project, state, path } = core.bridge;
  const folder = await makeProject('shop', { project: 'The shop' });
  await state.setActiveProject(folder);
  // Listening begins before the call, or the event could pass unnoticed.
  const told = core.next('project:locked-changed');
  expect(await project.setLocked(folder, true)).toBe(true);
  expect(await told).toEqual([{ projectRoot: folder, locked: true }]);
  const marker = () => readFile(join(folder, '.pelmor/.pelmor-projects'), 'utf8');
  expect(await marker()).toBe('{"project":"The shop","locked":true}');

  // A file inside, the project folder itself, its own folder, and a sibling whose name begins like
  // the project's. The last would count as inside if paths were compared as plain text.
  const inside = ['a/b.pelm', '', '.pelmor/env-public.yaml', '../shop-old/a.pelm'];
  const locked = await Promise.all(inside.map((file) => project.isPathInsideLocked(join(folder, file))));
  expect(locked).toEqual([true, true, false, false]);

  await project.setLocked(folder, false);
  // Unlocking drops the key instead of writing false, and the recorded name survives both changes.
  expect(await marker()).toBe('{"project":"The shop"}');
  expect(await path.findProjectRoot(join(folder, 'a/b.pelm'))).toBe(folder);
  expect(await path.toRelative(folder, join(folder, 'a/b.pelm'))).toBe('a/b.pelm');
});

test('a project that is missing just now is left out unless it has drafts, and comes back with its tabs', async () => {
  const { state } = core.bridge;
  const folder = await makeProject('disk');
  await state.setActiveProject(folder);
  await state.addPanelTab('main', { id: 'kept', type: 'document', title: 'a', source: null });
  expect(await state.getProjects()).toMatchObject({ activeProject: folder });

  // Renaming the folder makes it missing, as if its disk were gone, while the window's state still
  // names it.
  await rename(folder, `${folder}-away`);
  const without = await state.getProjects();
  expect(without.activeProject).toBe('');
  expect(without.projects).not.toContain(folder);
  // The draft has the id of the tab that was added above. That match is what puts the missing
  // project back on the list.
  await core.bridge.autosave.save('kept', 'typed');
  expect((await state.getProjects()).projects).toContain(folder);

  await rename(`${folder}-away`, folder);
  expect((await state.getProjects()).projects[0]).toBe(folder);
  expect((await state.getPanelTabs('main')).tabs).toHaveLength(1);
});

test('a folder that is opened through a link is the project that it leads to', async () => {
  const { state } = core.bridge;
  const folder = await makeProject('linked');
  await state.setActiveProject(folder);
  // The type matters only on Windows, where a junction needs no special rights, unlike a symbolic
  // link to a folder.
  await symlink(folder, `${folder}-link`, 'junction');
  // Another project is shown in between, so that opening the link really has to change the
  // project.
  await state.setActiveProject(await makeProject('between'));

  core.shell.chosenPaths.push([`${folder}-link`]);
  expect(await state.openProject()).toBe(folder);
  expect((await state.getProjects()).projects).not.toContain(`${folder}-link`);
});

test('a file chosen just before the project changes opens in its own project', async () => {
  const { state } = core.bridge;
  const [before, after] = [await makeProject('before'), await makeProject('after')];
  await state.setActiveProject(before);
  await state.setActiveProject(after);
  // The last argument names the project that the tab belongs to, though another one is active by
  // now. The tab must not show up in the active one.
  await state.addPanelTab('main', { id: 'late', type: 'document', title: 'a', source: null }, before);
  await core.bridge.tab.activate('main', 'late');
  expect((await state.getPanelTabs('main')).tabs).toEqual([]);
  await state.setActiveProject(before);
  expect(await state.getPanelTabs('main')).toMatchObject({ tabs: [{ id: 'late' }], activeTabId: 'late' });
});

test('lists what lies in the projects folder until it is removed from the list', async () => {
  const { state } = core.bridge;
  const folder = await makeProject('home/Pelmor/new', { project: 'new' });
  // It lies in the same folder but has no marker, so it isn't a project.
  await mkdir(join(core.folder, 'home/Pelmor/no-project'));
  expect((await state.getProjects()).projects).toContain(folder);
  expect((await state.getProjects()).projects).not.toContain(join(core.folder, 'home/Pelmor/no-project'));
  // The folder and its marker stay on the disk. The window's own entry is put into the list after
  // the ones found there, so its hidden mark wins until the project is opened again.
  await state.removeProjectFromList(folder);
  expect((await state.getProjects()).projects).not.toContain(folder);
  await state.setActiveProject(folder);
  expect((await state.getProjects()).projects).toContain(folder);
});

test('each window has a project of its own, and a project one window', async () => {
  const [first, second] = [await makeProject('one'), await makeProject('two')];
  // The slash at the end must not make a second project: further down the active folder is
  // expected without it.
  await core.bridge.state.setActiveProject(`${first}/`);
  core.window.page.press('n', { control: true, shift: true });
  await expect.poll(() => core.shell.windows.all().length).toBe(2);
  const other = core.shell.windows.all()[1];
  if (!other) throw new Error('No second window');
  const bridge = core.bridgeOf(other);
  // The new window may not answer yet; a failed call counts as not ready and is tried again.
  await expect.poll(() => bridge.state.get().catch(() => null)).toBeTruthy();

  core.shell.chosenPaths.push([second]);
  const opened = core.next('folder:opened', other);
  expect(await bridge.state.openProject()).toBe(second);
  expect(await opened).toEqual([{ path: second }]);
  // The first window shows this project already, so nothing opens here and that window comes
  // forward.
  core.shell.chosenPaths.push([`${first}/`]);
  expect(await bridge.state.openProject()).toBeUndefined();
  expect(core.window.isFocused()).toBe(true);
  // No path is queued any more, so the dialog ends without a choice.
  await expect(bridge.state.openProject()).rejects.toThrow('Project selection was canceled');
  // The same from the other side, by keyboard: the first window chooses what the second one shows.
  core.shell.chosenPaths.push([second]);
  core.window.page.press('o', { control: true });
  await expect.poll(() => other.isFocused()).toBe(true);

  // One window is focused, and still each answers for itself.
  await bridge.state.addPanelTab('main', { id: 'own', type: 'document', title: 'own', source: null });
  await bridge.state.activatePanelTab('main', 'own');
  expect((await bridge.tab.getActiveTab())?.id).toBe('own');
  expect((await core.bridge.state.getPanelTabs('main')).tabs).toEqual([]);
  expect((await bridge.state.get()).activeDirectory).toBe(second);
  expect((await core.bridge.state.get()).activeDirectory).toBe(first);
  // Emptying one window must leave the project of the other alone.
  await bridge.state.emptyActiveProject();
  expect((await core.bridge.state.getProjects()).activeProject).toBe(first);
  expect(await bridge.directories.getActive()).toBeNull();
  // The tests that follow expect to be alone with the first window.
  other.destroy();
});

test('the list of open documents follows its calls, also when they come at once', async () => {
  await core.bridge.state.setActiveProject(await makeProject('listed'));
  const call = (name: string, ...args: unknown[]) =>
    core.bridge.ipc.invoke(`active:${name}` as string, ...args);
  // Writes the list as one string with a star behind the active path, such as "a b* c d", so that
  // order and activity are checked together.
  const shown = async () => {
    const tabs = (await call('getTabs')) as ActiveStateTab[];
    return tabs.map(({ filePath, isActive }) => filePath + (isActive ? '*' : '')).join(' ');
  };
  // Sent without waiting in between: each change has to build on the one before, or entries would
  // be lost and the order would differ.
  await Promise.all(['a', 'b', 'c', 'd'].map((path) => call('addTab', path)));
  await call('activateTab', 'b');
  expect(await shown()).toBe('a b* c d');
  // The closed b was active at index 1; c moves to that index and becomes active.
  await call('closeTab', 'b');
  expect(await shown()).toBe('a c* d');
  // A path that isn't listed changes nothing; otherwise this would close all the tabs.
  await call('closeOtherTabs', 'missing');
  await call('closeTabsToRight', 'c');
  expect(await shown()).toBe('a c*');
  await call('setDocument', 'a');
  expect(await core.bridge.active.getDocument()).toBe('a');
  await call('closeAllTabs');
  expect(await shown()).toBe('');
});

test('new projects take free names, and every document that comes with them can be read', async () => {
  const { files } = core.bridge;
  const parent = join(core.folder, 'starters');
  const created = [
    await files.bootstrapProject(parent, true),
    await files.bootstrapProject(parent, true),
    await files.createPlayground(parent),
    await files.bootstrapProject(parent, false, ' own '),
  ];
  // The second sample finds its name taken and gets a number; the spaces around "own" are cut off.
  expect(created.map(({ projectPath }) => projectPath)).toEqual(
    ['sample', 'sample-1', 'playground', 'own'].map((name) => join(parent, name)),
  );
  expect(await readFile(join(parent, 'sample-1/.pelmor/.pelmor-projects'), 'utf8')).toBe(
    '{"project":"sample-1"}',
  );
  for (const { welcomeFile } of created)
    if (welcomeFile) expect(await files.read(welcomeFile)).toContain('# ');
  const documents = await core.bridge.pelmor.getDocuments(parent);
  const checks = await Promise.all(documents.map(({ filePath }) => checkPelmFileBlocks(filePath)));
  // Without enough documents the next check would pass on an empty list.
  expect(checks.length).toBeGreaterThan(10);
  // A document without a single block counts as a failure too, for then nothing in it was checked.
  expect(checks.filter(({ valid, totalFences }) => !valid || totalFences === 0)).toEqual([]);
  await expect(files.bootstrapProject(parent, false, ' ')).rejects.toThrow('Project name is required');
  await expect(files.bootstrapProject(parent, false, '../x')).rejects.toThrow('Invalid name');
});

test('a folder without documents is searched for what a project could begin with', async () => {
  const folder = join(core.folder, 'setup');
  // Each name is a case of its own. Version 4.0 and a key behind 5000 other characters don't count
  // as a specification. Of the environment files only the sample is reported, whatever its case. A
  // document six folders down is counted, one seven down or in `vendor` isn't, which makes the
  // count 1.
  const files: Record<string, string> = {
    'api.yaml': '# ours\nopenapi: 3.1.0\n',
    'old.json': '{\n  "swagger": "2.0"\n}',
    'future.yml': 'openapi: 4.0\n',
    'late.yaml': `${'#'.repeat(5000)}\nopenapi: 3.0.0\n`,
    '.env': '',
    '.env.local': '',
    '.ENV.Sample': '',
    '1/2/3/4/5/6/deep.pelm': '',
    '1/2/3/4/5/6/7/deeper.pelm': '',
    'vendor/hidden.pelm': '',
  };
  for (const [name, text] of Object.entries(files)) {
    // Joining with `..` gives the folder that the file lies in, for names with slashes as well.
    await mkdir(join(folder, name, '..'), { recursive: true });
    await writeFile(join(folder, name), text);
  }
  const { pelmCount, specs, envFiles } = await core.bridge.files.scanProjectSetup(folder);
  expect(pelmCount).toBe(1);
  // Sorted first, so that the order in which the search finds them doesn't matter.
  expect(specs.toSorted()).toEqual([join(folder, 'api.yaml'), join(folder, 'old.json')]);
  expect(envFiles).toEqual([join(folder, '.ENV.Sample')]);
  // A missing folder gives empty results instead of an error.
  expect((await core.bridge.files.scanProjectSetup(join(folder, 'missing'))).specs).toEqual([]);
});
