/*
 * Runs the desktop core on an in-memory shell and checks what survives closing, quitting, crashing
 * and restarting: windows, bounds, projects, tabs and drafts. A test that restarts has to assign
 * the new core to the shared `core`, because the helpers and `afterEach` use whatever is there.
 * Answers to message boxes are queued in `core.shell.answers` before the action that opens the
 * boxes, in the order in which they appear. Outcomes are read from the shell's records, from the
 * bridge that pages use, and from the files in the core's folder.
 */
import { mkdir, readdir, readFile, rename, rm, stat, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { WindowAppState } from '@pelmor/contract';
import type { MemoryWindow } from '@pelmor/shell/memory';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { restartTestCore, startTestCore, type TestCore } from '../testing/startTestCore';

let core: TestCore;
beforeEach(async () => {
  core = await startTestCore();
});
afterEach(() => core.close());

/** A page that says what it holds unsaved, and what becomes of saving it, unless it hangs there. */
function answerAsPage(
  window: MemoryWindow,
  titles: string[],
  result: { cancelled: boolean; failed: string[] } | 'hangs' = { cancelled: false, failed: [] },
) {
  const { connection } = window.page;
  // Returned while still empty and filled as requests arrive, so a test reads it after the action.
  // An entry is what follows the request id: the paths, then the options.
  const saves: unknown[][] = [];
  connection.on('files:queryUnsavedTabs', (requestId: string) =>
    connection.send(`files:unsavedTabsReply:${requestId}`, [titles]),
  );
  connection.on('files:saveUnsavedForPaths', (requestId: string, ...request: unknown[]) => {
    saves.push(request);
    // A page that hangs has still noted the request, but sends no acknowledgement, so the asking
    // side has to run out of patience.
    if (result !== 'hangs') connection.send(`files:unsavedSavedAck:${requestId}`, [result]);
  });
  return saves;
}

async function savedStates(): Promise<WindowAppState[]> {
  const folder = join(core.folder, 'user-data/window-states');
  // The bounds files lie in the same folder and aren't states.
  const names = (await readdir(folder)).filter((name) => /^pelmor-state-.*json$/.test(name));
  return Promise.all(names.map(async (name) => JSON.parse(await readFile(join(folder, name), 'utf8'))));
}

/**
 * Time for something that must not happen, such as a second box; polling alone would pass before
 * it could show up.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve, 20));

/** A file and an untitled document with a draft each, as their page has them copied. */
async function openDrafts(): Promise<void> {
  const { state, autosave } = core.bridge;
  // The order of the keys becomes the order of the tabs: several tests expect 'file' first and
  // 'untitled' second.
  for (const [id, source] of Object.entries({ file: join(core.folder, 'a.pelm'), untitled: null })) {
    await state.setActiveProject(core.folder);
    await state.addPanelTab('main', { id, type: 'document', title: id, source });
    await autosave.save(id, 'typed', { loadedHash: 'of the file', cursor: 3 });
  }
}
/**
 * Sorted, since the order of a folder listing isn't guaranteed.
 */
const copies = async () => (await readdir(join(core.folder, 'user-data/autosave'))).sort();

// `left` names the copies on disk afterwards. "Don't Save" drops the copy of the file but keeps
// that of the untitled document, which has no other place. Saving leaves both here, because the
// page of this test merely reports success.
test.each([
  { answer: 'Cancel', closes: false, saves: 0, left: ['file.json', 'untitled.json'] },
  { answer: "Don't Save", closes: true, saves: 0, left: ['untitled.json'] },
  { answer: 'Save All & Close', closes: true, saves: 1, left: ['file.json', 'untitled.json'] },
  // The user has then cancelled the choice of a file for the untitled one.
  {
    answer: 'Save All & Close',
    cancelled: true,
    closes: false,
    saves: 1,
    left: ['file.json', 'untitled.json'],
  },
])(
  'closing with unsaved work, answered "$answer"',
  async ({ answer, cancelled = false, closes, saves, left }) => {
    await openDrafts();
    const saved = answerAsPage(core.window, ['a.pelm', 'untitled.pelm'], { cancelled, failed: [] });
    core.shell.answers.push(answer);
    core.window.close();
    // Closing again while the question is open must not ask twice: one answer is queued, and
    // exactly one message is expected.
    core.window.close();
    await settled();
    expect(core.shell.shownMessages).toMatchObject([
      { message: '2 tabs have unsaved changes.', detail: '• a.pelm\n• untitled.pelm' },
    ]);
    await expect.poll(() => core.window.isDestroyed()).toBe(closes);
    expect(await copies()).toEqual(left);
    // The empty list of paths stands for all tabs, and untitled ones are included.
    expect(saved).toEqual(saves ? [[[], { includeUntitled: true }]] : []);
  },
);

test('quitting asks once for all windows, and Cancel keeps everything open', async () => {
  core.shell.chooseMenu('New Window');
  await expect.poll(() => core.shell.windows.all()).toHaveLength(2);
  for (const window of core.shell.windows.all())
    answerAsPage(window, ['a.pelm'], { cancelled: false, failed: ['a.pelm'] });
  // Every page reports a failed save, so "Save All & Quit" leads to a second box. The first quit
  // uses one answer, the second and third two each, which makes the running totals 1, 3 and 5.
  // Only the last answer lets the windows go.
  core.shell.answers.push('Cancel', 'Save All & Quit', 'Cancel', 'Save All & Quit', 'Quit Anyway');
  for (const { boxes, open } of [
    { boxes: 1, open: 2 },
    { boxes: 3, open: 2 },
    { boxes: 5, open: 0 },
  ]) {
    core.shell.app.quit();
    await expect.poll(() => core.shell.shownMessages).toHaveLength(boxes);
    await settled();
    await expect.poll(() => core.shell.windows.all()).toHaveLength(open);
  }
  expect(core.shell.exitCode).toBe(0);
});

test('a page that stays silent may hold unsaved work', async () => {
  // The handler has to be there although it does nothing: a page that doesn't listen isn't asked
  // at all and would count as having nothing to lose.
  core.window.page.connection.on('files:queryUnsavedTabs', () => {});
  core.shell.answers.push('Cancel');
  core.window.close();
  // The box comes after the 3000 ms of patience, noticed by a check that runs every 250 ms, so the
  // default timeout of a poll would be too short.
  await expect.poll(() => core.shell.shownMessages, { timeout: 6000 }).toHaveLength(1);
  expect(core.window.isDestroyed()).toBe(false);
}, 10_000);

test('what a page was saving when it stopped answering does not count as saved', async () => {
  answerAsPage(core.window, ['a.pelm'], 'hangs');
  // The page does answer what is unsaved, so the first box comes at once. The second follows when
  // the save has stayed unanswered for the whole patience, and Cancel there keeps the window.
  core.shell.answers.push('Save All & Close', 'Cancel');
  core.window.close();
  await expect.poll(() => core.shell.shownMessages, { timeout: 15_000 }).toHaveLength(2);
  expect(core.window.isDestroyed()).toBe(false);
}, 20_000);

test('a page that is loaded anew while it is asked is asked again', async () => {
  const { page } = core.window;
  let asked = 0;
  page.connection.on('files:queryUnsavedTabs', (requestId: string) => {
    asked += 1;
    // The first question gets lost in the reload. When loading has finished, the same request id
    // is sent again, and the empty list then lets the window close without a box.
    if (asked === 1) page.reload();
    else page.connection.send(`files:unsavedTabsReply:${requestId}`, [[]]);
  });
  core.window.close();
  await expect.poll(() => core.window.isDestroyed()).toBe(true);
  expect(core.shell.shownMessages).toEqual([]);
});

test('windows come back where they were, with their projects and drafts', async () => {
  const project = join(core.folder, 'shop');
  await mkdir(project);
  // Queued before the key press, as the folder dialog takes its choice from here.
  core.shell.chosenPaths.push([project]);
  core.window.page.press('o', { control: true });
  await core.next('folder:opened');
  core.window.setBounds({ x: 40, y: 50, width: 900, height: 700 });
  core.shell.chooseMenu('New Window');
  await expect.poll(() => core.shell.windows.all()).toHaveLength(2);
  const second = core.shell.windows.all()[1];
  // The new window must have loaded its page before the menu is used, so that the untitled
  // document lands in it and not in the first.
  await expect.poll(() => second?.page.loads).toBe(1);
  core.shell.chooseMenu('New File');
  second?.maximize();
  await settled();
  core.shell.app.quit();
  await expect.poll(() => core.shell.exitCode).toBe(0);

  // The project's folder is missing: its window shows what else it holds.
  await rename(project, `${project}-away`);
  core = await restartTestCore(core);
  expect(core.shell.windows.all()).toHaveLength(2);
  expect(core.window.isMaximized()).toBe(true);
  expect(JSON.stringify(await savedStates())).toContain('untitled.pelm');

  // The run without the folder must not have cost the window its place: the bounds set before the
  // first quit are expected after the second restart.
  await rename(`${project}-away`, project);
  core = await restartTestCore(core);
  const bounds = core.shell.windows.all().map((window) => window.getBounds());
  expect(bounds).toContainEqual({ x: 40, y: 50, width: 900, height: 700 });
});

test('quitting goes on when the windows are gone before the user could answer', async () => {
  const { connection } = core.window.page;
  connection.on('files:queryUnsavedTabs', (requestId: string) => {
    connection.send(`files:unsavedTabsReply:${requestId}`, [['a.pelm']]);
    // The page names an unsaved tab and its window is gone right after. The box is still shown
    // once, no answer is queued for it, and quitting must get through all the same.
    core.window.destroy();
  });
  core.shell.app.quit();
  await expect.poll(() => core.shell.exitCode).toBe(0);
  expect(core.shell.shownMessages).toHaveLength(1);
});

test('a window that is forgotten takes its drafts along', async () => {
  await openDrafts();
  answerAsPage(core.window, ['file', 'untitled']);
  core.shell.answers.push("Don't Save");
  core.shell.chooseMenu('Close and Forget Window');
  // Closing with the same answer would keep the untitled copy. Here the state goes too, so a copy
  // left behind would come back as a new document. The deletions aren't awaited by the window,
  // hence the poll.
  await expect.poll(copies).toEqual([]);
});

test('windows that are not asked back return when they hold what was typed', async () => {
  await core.bridge.userSettings.set({ startup: { restore_windows: 'none' } });
  await openDrafts();
  core.shell.chooseMenu('New Window');
  await expect.poll(() => core.shell.windows.all()).toHaveLength(2);
  await settled();
  core = await restartTestCore(core);
  expect(core.shell.windows.all()).toHaveLength(1);
  const { tabs } = await core.bridge.state.getPanelTabs('main');
  expect(tabs?.map(({ id }) => id)).toEqual(['file', 'untitled']);
  // The empty window neither returns nor leaves a state file behind.
  expect(await savedStates()).toHaveLength(1);
});

test('a start with a path brings back what was typed into files before a crash, and no other window', async () => {
  await openDrafts();
  const other = join(core.folder, 'other');
  await mkdir(other);
  core = await restartTestCore(core, { argv: ['node', 'main.js', other] });
  const shown = () =>
    Promise.all(
      core.shell.windows
        .all()
        .map(async (window) => (await core.bridgeOf(window).state.get()).activeDirectory),
    );
  // The window with the draft of a file returns beside the one for the given path, but the given
  // one has the focus.
  expect(await shown()).toEqual([core.folder, other]);
  expect(core.shell.windows.all()[1]?.isFocused()).toBe(true);

  // Now just the untitled document has a draft, and that alone doesn't bring its window back when
  // a path is given.
  await core.bridge.autosave.delete('file');
  core = await restartTestCore(core, { argv: ['node', 'main.js', other] });
  expect(await shown()).toEqual([other]);

  core = await restartTestCore(core, { argv: ['node', 'main.js', core.folder] });
  expect(await shown()).toEqual([core.folder]);
  // Nothing was lost by staying away: the project has both tabs again once it is the path given.
  expect((await core.bridge.state.getPanelTabs('main')).tabs).toHaveLength(2);
});

test('what a project had open and unsaved comes along to the window that shows it next', async () => {
  await openDrafts();
  const project = core.folder;
  const other = join(core.folder, 'other');
  await mkdir(other);
  const mainTabs = async (window?: MemoryWindow) =>
    (await core.bridgeOf(window ?? core.window).state.getPanelTabs('main')).tabs ?? [];
  // The first window goes on to another project but keeps the tabs of this one in its state. A
  // project can only be taken from a window that isn't showing it.
  await core.bridge.state.setActiveProject(other);
  core = await restartTestCore(core, { argv: ['node', 'main.js', project] });
  const [first, second] = core.shell.windows.all();
  const tabs = await mainTabs(second);
  // Titles are compared because the ids differ: a tab with a draft gets a new id when it moves.
  expect(tabs.map(({ title }) => title)).toEqual(['file', 'untitled']);
  const { autosave } = core.bridgeOf(second ?? core.window);
  expect(await autosave.load(tabs[0]?.id ?? '')).toEqual({
    content: 'typed',
    loadedHash: 'of the file',
    cursor: 3,
  });
  // The copies under the old ids are deleted once the new window's state is saved; four files
  // would mean that they stayed.
  expect(await copies()).toHaveLength(2);

  // From a window that has closed, to one whose page is there.
  second?.destroy();
  // Listening starts before the project is chosen, or the event could pass unheard.
  const arrived = core.next('drafts:arrived');
  await core.bridgeOf(first ?? core.window).state.setActiveProject(project);
  expect(await mainTabs(first)).toHaveLength(2);
  expect((await arrived)[0]).toMatchObject([{ text: 'typed', cursor: 3 }, { text: 'typed' }]);
});

test('a draft waits for its tab, and one whose tab is lost reopens as an untitled document', async () => {
  await openDrafts();
  const folder = join(core.folder, 'user-data/autosave');
  // A copy that isn't JSON is taken as the text itself, so 'lost' loads as its own content. The
  // empty one below holds nothing to reopen and is gone after the restart.
  await writeFile(join(folder, 'lost.json'), 'lost');
  await writeFile(join(folder, 'empty.json'), '');
  core = await restartTestCore(core);
  expect(await copies()).toEqual(['file.json', 'lost.json', 'untitled.json']);
  const { autosave, state } = core.bridge;
  expect((await state.getPanelTabs('main')).tabs).toMatchObject([
    { id: 'file' },
    { id: 'untitled' },
    { id: 'lost', source: null },
  ]);
  expect(await autosave.load('lost')).toEqual({ content: 'lost' });
  expect(await autosave.load('file')).toEqual({ content: 'typed', loadedHash: 'of the file', cursor: 3 });
  expect(await autosave.load('untitled')).toEqual({ content: 'typed' });
  // This starts like a stored draft but is cut off, so the content is null and the fragment isn't
  // shown as if it had been typed.
  await writeFile(join(folder, 'file.json'), '{"text":"ty');
  expect(await autosave.load('file')).toEqual({ content: null });
  if (process.platform === 'win32') return;
  // The mask drops the bits for the file type; what remains lets the owner alone read and write.
  expect((await stat(join(folder, 'untitled.json'))).mode & 0o777).toBe(0o600);
});

test('a state that cannot be read is set aside, and a damaged one keeps its projects', async () => {
  const states = join(core.folder, 'user-data/window-states');
  const [name] = (await readdir(states)).filter((file) => file.startsWith('pelmor-state-'));
  // Closed before the file is damaged, so that the running core can't write over it.
  await core.close({ keep: true });
  await writeFile(join(states, String(name)), '{"id":"x","directories":');
  const tab = { id: 'kept', type: 'document', title: 'a', source: null };
  // Damage of several kinds: a null tab, the same tab twice, an active id that no tab has, a null
  // child, and a project without an entry. What remains is one tab, which becomes the active one,
  // and one project.
  const panel = { id: 'main', type: 'panel', tabs: [tab, null, tab], activeTabId: 'gone' };
  const layout = { id: 'group', type: 'group', children: [panel, null] };
  const directories = { [core.folder]: { layout }, '/gone': null };
  await writeFile(
    join(states, 'pelmor-state-aa-bb.json'),
    JSON.stringify({ activeDirectory: core.folder, directories }),
  );
  core = await restartTestCore(core);
  expect((await readdir(states)).filter((file) => file.includes('.broken-'))).toHaveLength(1);
  const [state] = await savedStates();
  expect(state?.activeDirectory).toBe(core.folder);
  expect(Object.keys(state?.directories ?? {})).toEqual([core.folder]);
  const { getPanelTabs } = core.bridge.state;
  expect(await getPanelTabs('main')).toEqual({ tabs: [tab], activeTabId: 'kept' });
  expect(await getPanelTabs('bottom')).toEqual({ tabs: [], activeTabId: null });
});

const stateFile = async () =>
  join(core.folder, `user-data/window-states/pelmor-state-${(await core.bridge.state.get()).id}.json`);

test('drafts whose window state was cut off reopen as untitled tabs', async () => {
  await openDrafts();
  const file = await stateFile();
  await core.close({ keep: true });
  // With the layout gone, nothing tells which file 'file' belonged to. Both drafts therefore come
  // back without a source, and loading them gives just the text.
  await writeFile(file, '{"id":"x","directories":');
  core = await restartTestCore(core);
  const { state, autosave } = core.bridge;
  await expect
    .poll(async () => (await state.getPanelTabs('main')).tabs)
    .toMatchObject([
      { id: 'file', source: null },
      { id: 'untitled', source: null },
    ]);
  for (const id of ['file', 'untitled']) expect(await autosave.load(id)).toEqual({ content: 'typed' });
});

test('a state that could not be saved is saved with the next copy of a draft', async () => {
  const file = await stateFile();
  await rm(file);
  // A folder in the file's place makes every save of the state fail until it is removed.
  await mkdir(file);
  await openDrafts();
  await rm(file, { recursive: true });
  // No tab changes here, so the state can reach the disk only because saving a draft also saves a
  // state that is still owed.
  await core.bridge.autosave.save('file', 'typed on');
  expect(await readFile(file, 'utf8')).toContain('a.pelm');
});

test('tabs of unknown types are left out of a saved state', async () => {
  await openDrafts();
  const file = await stateFile();
  await core.close({ keep: true });
  const text = await readFile(file, 'utf8');
  // A string pattern replaces the first match only, so 'file' gets the unknown type and 'untitled'
  // stays as it was. The tab is dropped, then its draft reopens it at the end, which turns the
  // order around.
  await writeFile(file, text.replace('"document"', '"future"').replace('"fileExplorer"', '"future"'));
  core = await restartTestCore(core);
  expect((await core.bridge.state.getPanelTabs('main')).tabs).toMatchObject([
    { id: 'untitled' },
    // What was typed there is kept.
    { id: 'file', type: 'document', source: null },
  ]);
  const { left } = (await core.bridge.state.get()).sidebars;
  expect(left.tabs[0]).toEqual({ id: left.activeTabId, type: 'gitSourceControl' });
});

test('the id of a tab cannot name a file outside the folder of copies', async () => {
  const other = join(core.folder, 'user-data/other.json');
  await writeFile(other, 'mine');
  // Joined to the autosave folder as it stands, this id would lead to user-data/other.json, the
  // file written above.
  await core.bridge.autosave.delete('../other');
  expect(await readFile(other, 'utf8')).toBe('mine');
});

test('quitting waits for writes that are under way', async () => {
  const { queueForFile } = await import('@pelmor/engine/node');
  let finish = () => {};
  void queueForFile(
    join(core.folder, 'a'),
    () =>
      new Promise<void>((resolve) => {
        // The queue calls this function when the write's turn comes; until then `finish` does
        // nothing.
        finish = resolve;
      }),
  );
  core.shell.app.quit();
  await settled();
  // Read while the write is pending but checked after `finish`, so a failed check doesn't leave a
  // write that never ends.
  const early = core.shell.exitCode;
  finish();
  expect(early).toBeNull();
  await expect.poll(() => core.shell.exitCode).toBe(0);
});

test('quitting waits for what another program does, and closes the box that says so', async () => {
  const { finishBeforeQuitting } = await import('./unfinishedWork');
  let finish = () => {};
  void finishBeforeQuitting('git pull in shop', new Promise<void>((resolve) => (finish = resolve)));
  core.shell.answers.push('Cancel');
  core.shell.app.quit();
  await expect.poll(() => core.shell.shownMessages, { timeout: 5000 }).toHaveLength(1);
  await settled();
  // The Cancel above was used up by the first box. Closing the last window starts quitting again,
  // and this second box finds no answer and stays open.
  core.window.close();
  await expect.poll(() => core.shell.shownMessages, { timeout: 5000 }).toHaveLength(2);
  expect(core.shell.shownMessages[1]?.message).toBe('Still running: git pull in shop');
  expect(core.shell.exitCode).toBeNull();
  // The box is closed through its signal about 300 ms after the work ends, and that counts as
  // leave to quit.
  finish();
  await expect.poll(() => core.shell.exitCode).toBe(0);
});

test('a file whose draft cannot be saved is not deleted', async () => {
  await openDrafts();
  answerAsPage(core.window, ['a.pelm'], { cancelled: false, failed: ['a.pelm'] });
  core.shell.trash = async () => {};
  // The user agrees to the deletion, so it is the failed save reported by the page that stops it.
  core.shell.answers.push('Delete');
  await core.bridge.files.deleteItems([{ path: join(core.folder, 'a.pelm'), name: 'a.pelm', type: 'file' }]);
  expect(core.shell.trashed).toEqual([]);
  expect(core.shell.shownMessages.at(-1)?.message).toBe('Nothing was deleted.');
});
