/*
 * Checks how a project moves, with tabs, drafts and environment, from a window that has left it to
 * a second one that chooses it. The first window's replies about unsaved tabs are held in
 * `answers`, which keeps the move pending. A test starts the move with `choose`, does something in
 * between, and lets it finish with `endSave`. The assertions then compare what both windows show
 * and hold.
 */
import { mkdir, readdir } from 'node:fs/promises';
import { join } from 'node:path';
import type { MemoryWindow } from '@pelmor/shell/memory';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { startTestCore, type TestCore } from '../testing/startTestCore';

let core: TestCore;
/**
 * The window that takes the project; `core.window` is the one that had it.
 */
let second: MemoryWindow;
let project: string;
/** Folders of other projects. */
let other: string;
let third: string;
/** The first window's page is still saving, and answers each question with this. */
let answers: (() => void)[];

const stateOf = (window: MemoryWindow) => core.bridgeOf(window).state;
const shownIn = async (window: MemoryWindow) => (await stateOf(window).get()).activeDirectory;
const tabsIn = async (window: MemoryWindow, folder = project) => {
  const { directories } = await stateOf(window).get();
  // Counts titles in the serialised layout, which avoids walking the tree. Only titles made of
  // word characters count, as `one` and `two` are; a folder without an entry gives 0.
  return JSON.stringify(directories[folder]?.layout ?? '').match(/"title":"\w+"/g)?.length ?? 0;
};
/**
 * Sorted because `readdir` promises no order.
 */
const copies = async () => (await readdir(join(core.folder, 'user-data/autosave'))).sort();
/** Answers until nothing waits any more. */
async function endSave(work: Promise<unknown>[]): Promise<void> {
  // Repeats because the page may be asked again after an answer. `splice(0)` empties the list, so
  // each answer is sent once.
  const timer = setInterval(() => answers.splice(0).forEach((answer) => void answer()), 5);
  await Promise.all(work).finally(() => clearInterval(timer));
}

/** The first window has left a project with two drafts. */
beforeEach(async () => {
  core = await startTestCore();
  [project = '', other = '', third = ''] = ['project', 'other', 'third'].map((name) =>
    join(core.folder, name),
  );
  for (const folder of [project, other, third]) await mkdir(folder);
  core.shell.chooseMenu('New Window');
  // The second window's page must have loaded before its bridge is used.
  await expect.poll(() => core.shell.windows.all()[1]?.page.loads).toBe(1);
  second = core.shell.windows.all()[1] as MemoryWindow;
  const { state, autosave, env } = core.bridge;
  // `setActive` applies to the project shown, so it has to come between the two choices of a
  // project.
  await state.setActiveProject(project);
  await env.setActive('dev');
  for (const id of ['one', 'two']) {
    await state.addPanelTab('main', { id, type: 'document', title: id, source: null });
    await autosave.save(id, 'typed');
  }
  // Leaves `project` with its tabs still in the first window's state, though no longer shown.
  await state.setActiveProject(other);
  answers = [];
  const { connection } = core.window.page;
  connection.on('files:queryUnsavedTabs', (requestId: string) => {
    answers.push(() => connection.send(`files:unsavedTabsReply:${requestId}`, [[]]));
  });
});
afterEach(() => core.close());

/**
 * The pending promises come back inside an array, so awaiting this function waits for the first
 * question, not for the move.
 */
const choose = async (window: MemoryWindow, ...folders: string[]) => {
  const chosen = folders.map((folder) => stateOf(window).setActiveProject(folder));
  await expect.poll(() => answers.length).toBeGreaterThan(0);
  return chosen;
};

test('whoever has gone on to another project stays there', async () => {
  const chosen = await choose(second, project);
  await stateOf(second).setActiveProject(third);
  const opened: unknown[] = [];
  // Attached after the switch to `third`, to catch what the delayed choice might still send.
  second.page.connection.on('folder:opened', (folder: unknown) => opened.push(folder));
  await endSave(chosen);
  expect([await shownIn(second), opened]).toEqual([third, []]);
  expect([await tabsIn(core.window), await tabsIn(second)]).toEqual([2, 0]);
});

test('a project that is closed meanwhile stays closed', async () => {
  const chosen = await choose(second, project);
  await stateOf(second).emptyActiveProject();
  await endSave(chosen);
  // A closed project leaves an empty string; a window that never showed one has null, as in a
  // later test.
  expect(await shownIn(second)).toBe('');
});

test('a project that is chosen twice comes once', async () => {
  const opened = core.next('folder:opened', second);
  await endSave(await choose(second, project, project));
  expect(await opened).toEqual([{ path: project }]);
  expect([await shownIn(second), await tabsIn(second), await tabsIn(core.window)]).toEqual([project, 2, 0]);
  // Still two copies: the double choice has neither lost a draft nor doubled one.
  expect(await copies()).toHaveLength(2);
  expect((await stateOf(second).get()).directories[project]?.activeEnv).toBe('dev');
});

test('a window that shows its project again keeps it, and comes forward', async () => {
  const chosen = await choose(second, project);
  await stateOf(core.window).setActiveProject(project);
  // Gives the second window the focus, so the last assertion shows that the first one really came
  // forward.
  second.focus();
  await endSave(chosen);
  expect([await shownIn(core.window), await tabsIn(core.window)]).toEqual([project, 2]);
  expect([await shownIn(second), await tabsIn(second)]).toEqual([null, 0]);
  expect(core.window.isFocused()).toBe(true);
});

test('what is typed on a way back comes along, too', async () => {
  const chosen = await choose(second, project);
  await stateOf(core.window).setActiveProject(project);
  await stateOf(core.window).setActiveProject(other);
  // Answers only once, unlike `endSave`, so the next question stays open while more is typed.
  answers.splice(0).forEach((answer) => void answer());
  // The page is asked again, and has a copy made first.
  await expect.poll(() => answers.length).toBeGreaterThan(0);
  await core.bridge.autosave.save('one', 'typed on');
  // Listens before the answers are released, or the event could pass unnoticed.
  const arrived = core.next('drafts:arrived', second);
  await endSave(chosen);
  expect((await arrived)[0]).toMatchObject([{ text: 'typed on' }, { text: 'typed' }]);
});

test('a window that closes meanwhile takes nothing along', async () => {
  // The returned promises are dropped, as their window is about to be destroyed.
  await choose(second, project);
  second.destroy();
  // A fixed wait stands in for the move, so answers keep going out for 100 ms.
  await endSave([new Promise((resolve) => setTimeout(resolve, 100))]);
  expect([await tabsIn(core.window), await copies()]).toEqual([2, ['one.json', 'two.json']]);
});

test('the environment comes along without a tab, too', async () => {
  const { env, state } = core.bridge;
  await state.setActiveProject(third);
  await env.setActive('dev');
  await state.setActiveProject(other);
  // Awaited directly, without `endSave`: no held answer is released on this path.
  await stateOf(second).setActiveProject(third);
  expect((await stateOf(second).get()).directories[third]?.activeEnv).toBe('dev');
});
