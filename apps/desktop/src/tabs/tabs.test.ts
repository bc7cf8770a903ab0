/*
 * Runs the tab handlers through the bridge of a test core, with real files and with dialogs
 * answered in advance. The core is shared by the tests in this file, while `project` and `number`
 * change before each one, so that files and tab ids do not clash. The helpers use those two at the
 * time of the call and therefore belong inside a test. Answers and chosen paths are queued before
 * the action that asks, in the order of the questions.
 */
import { execFileSync } from 'node:child_process';
import { mkdir, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { PanelTab } from '@pelmor/contract';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { startTestCore, type TestCore } from '../testing/startTestCore';

let core: TestCore;
let project: string;
/**
 * Goes into the folder's name and the tab ids, which keeps them different from test to test.
 */
let number = 0;
beforeAll(async () => {
  core = await startTestCore();
  // The page's part in closing a tab: it writes the draft.
  const { files } = core.bridge;
  files.onSaveUnsavedForPaths(async (requestId, _paths, { closing }) => {
    // When no tab is closing there is nothing to write, `path` stays empty and the request is
    // acknowledged as failed. A rejected write ends the same way, through the `catch` that gives
    // null.
    const writing =
      closing && files.write(closing.tab.source, closing.text, closing.tab.id, closing.loadedHash);
    const path = await writing?.catch(() => null);
    files.acknowledgeUnsavedSaved(requestId, { cancelled: false, failed: path ? [] : ['the tab'] });
  });
});
afterAll(() => core.close());
// The new project starts with no tabs, so `shown` lists only what the test itself has opened.
beforeEach(async () => {
  project = join(core.folder, `project-${++number}`);
  await mkdir(join(project, '.pelmor'), { recursive: true });
  await core.bridge.state.setActiveProject(project);
});

/**
 * Calling it twice with one name in the same test gives equal ids and sources, so it can also
 * serve to state what is expected. Only the first dot is replaced: in test 5, `untitled.pelm` gets
 * the id `untitled-pelm-5`.
 */
const tab = (name: string, more: Partial<PanelTab> = {}): PanelTab => ({
  id: `${name}-${number}`.replace('.', '-'),
  type: 'document',
  title: name,
  source: join(project, name),
  ...more,
});

/**
 * Each file contains its own name, which lets a test see whether a file was overwritten, moved or
 * left alone. The tabs are added one by one to fix their order, and none of them is activated.
 */
async function openFiles(...names: string[]): Promise<PanelTab[]> {
  const tabs = names.map((name) => tab(name));
  for (const entry of tabs) {
    await writeFile(join(project, entry.title), entry.title);
    await core.bridge.state.addPanelTab('main', entry);
  }
  return tabs;
}

/**
 * Gives the titles in order with a star on the active one, such as `a* b`.
 */
const shown = async () => {
  const { tabs, activeTabId } = await core.bridge.state.getPanelTabs('main');
  return tabs?.map(({ id, title }) => title + (id === activeTabId ? '*' : '')).join(' ');
};

test('a preview is replaced by the next one, and stays once it is opened for good', async () => {
  const { state } = core.bridge;
  await state.addPanelTab('main', tab('a', { pending: true }));
  await state.addPanelTab('main', tab('b', { pending: true }));
  // Neither preview was activated, so a had no claim to stay when b came.
  expect(await shown()).toBe('b');
  // The same source under another id finds the tab that is there and returns its id. As this
  // request is not for a preview, it also makes b permanent, which is why c does not replace it
  // below.
  expect(await state.addPanelTab('main', tab('b', { id: 'other' }))).toEqual({
    tabId: tab('b').id,
    alreadyExists: true,
  });
  await state.addPanelTab('main', tab('c', { pending: true }));
  expect(await shown()).toBe('b c');
});

test('a preview that shows stays until the next one does, and for good once it has a draft', async () => {
  const { state, autosave } = core.bridge;
  const names = ['a', 'b', 'c'];
  const [a, b, c] = names.map((name) => tab(name, { pending: true }));
  // Narrows the types, as destructuring an array may give undefined.
  if (!a || !b || !c) throw new Error('No tabs');
  await state.addPanelTab('main', a);
  await state.activatePanelTab('main', a.id);
  await state.addPanelTab('main', b);
  // The active a survives the adding of b, and goes only when b is activated.
  expect(await shown()).toBe('a* b');
  await state.activatePanelTab('main', b.id);
  expect(await shown()).toBe('b*');
  // The draft alone is enough: nothing promotes b explicitly, yet c no longer replaces it.
  await autosave.save(b.id, 'typed');
  await state.addPanelTab('main', c);
  await state.activatePanelTab('main', c.id);
  expect(await shown()).toBe('b c*');
});

test('a tab is shown and closed in its own project, also when the window has just left it', async () => {
  const { state } = core.bridge;
  const [a, b] = await openFiles('a', 'b');
  const left = project;
  await state.setActiveProject(core.folder);
  // The window shows another project by now, so the tab must be found by its id in the layout that
  // holds it.
  await state.activatePanelTab('main', b?.id ?? '');
  await state.closePanelTab('main', a?.id ?? '');
  // The project on show has gained no tab; the effects appear in the one that was left.
  expect(await shown()).toBe('');
  await state.setActiveProject(left);
  expect(await shown()).toBe('b*');
});

test('closing several tabs asks for each, and keeps what was cancelled or could not be saved', async () => {
  const { state, tab: bridgeTab } = core.bridge;
  const [a, b, c, d, e] = await openFiles('a', 'b', 'c', 'd', 'e');
  await bridgeTab.activate('main', a?.id ?? '');
  // The answers go to a, b, c and e in turn. `gone` has no tab and d has no unsaved text, so
  // neither uses one up.
  core.shell.answers.push('Save', 'Cancel', "Don't Save", 'Save');
  const closed = await state.closePanelTabs('main', [
    { tabId: a?.id ?? '', unsavedContent: 'new a' },
    { tabId: b?.id ?? '', unsavedContent: 'new b' },
    { tabId: c?.id ?? '', unsavedContent: 'new c' },
    { tabId: 'gone' },
    { tabId: d?.id ?? '' },
    // Another program has written to it since.
    { tabId: e?.id ?? '', unsavedContent: 'new e', loadedHash: 'of another text' },
  ]);
  // b was cancelled, and e failed to save because the hash does not fit the file's text. That
  // leaves a, c and d as the three closed ones; `gone` is in neither list.
  expect(closed).toMatchObject({ canceledTabs: [{ tabId: b?.id }, { tabId: e?.id }], allClosed: false });
  expect(closed.closedTabs).toHaveLength(3);
  // Which of the two becomes active is left open.
  expect(await shown()).toMatch(/^b\*? e\*?$/);
  const texts = ['a', 'b', 'c', 'e'].map((name) => readFile(join(project, name), 'utf8'));
  // Only a was written. c closed with its change dropped, and e keeps the text it had on disk.
  expect(await Promise.all(texts)).toEqual(['new a', 'b', 'c', 'e']);
});

test('a draft that no page has shown since the start is asked about, and saved', async () => {
  const { state, autosave } = core.bridge;
  const draft = tab('untitled.pelm', { source: null, directory: project });
  const content = 'The only copy';
  await state.addPanelTab('main', draft);
  await autosave.save(draft.id, content);

  core.shell.answers.push('Save');
  // Null stands for leaving the file dialog without a choice. The tab must then stay open and its
  // draft must survive.
  core.shell.chosenPaths.push(null);
  expect(await state.closePanelTab('main', draft.id)).toEqual({ canceled: true });
  expect(await autosave.load(draft.id)).toEqual({ content });

  core.shell.answers.push('Save');
  core.shell.chosenPaths.push([join(project, 'kept.pelm')]);
  // No text is passed with the request, so what is written to the new file can only come from the
  // autosaved copy.
  expect(await state.closePanelTab('main', draft.id)).toEqual({ panelId: 'main', tabId: draft.id });
  expect(await readFile(join(project, 'kept.pelm'), 'utf8')).toBe(content);
  expect(await autosave.load(draft.id)).toEqual({ content: null });
});

test("a file's draft ends with its tab, also one that no page has shown", async () => {
  const { state, autosave } = core.bridge;
  const [a, b] = await openFiles('a.txt', 'b.txt');
  const [first = '', second = ''] = [a?.id, b?.id];
  // Nothing is left of the text, which is a change as well.
  await autosave.save(first, '', { loadedHash: 'of another text' });
  // Both answers are for the first tab: its save fails on the hash, and the second attempt
  // discards the text. The second tab has no draft and asks nothing.
  core.shell.answers.push('Save', "Don't Save");
  expect(await state.closePanelTab('main', first)).toEqual({ canceled: true });
  expect(await readFile(join(project, 'a.txt'), 'utf8')).toBe('a.txt');
  // The copy that a page is still sending comes too late.
  const closing = state.closePanelTab('main', first);
  // Chained to the close, so the copy arrives once the tab is out of the layout and is refused.
  // Otherwise a file would remain in the autosave folder with no tab to remove it.
  const late = closing.then(() => autosave.save(first, 'late'));
  await expect(late).rejects.toThrow('is no open document');
  await state.closePanelTab('main', second);
  const copies = await readdir(join(core.folder, 'user-data/autosave'));
  expect(copies).not.toContain(`${first}.json`);
});

test('a draft with nothing in it closes without a question', async () => {
  const draft = tab('untitled.pelm', { source: null });
  await core.bridge.state.addPanelTab('main', draft);
  await core.bridge.autosave.save(draft.id, ' \n');
  // The messages pile up across the tests, so only the difference counts.
  const asked = core.shell.shownMessages.length;
  expect(await core.bridge.state.closePanelTab('main', draft.id)).toHaveProperty('tabId');
  expect(core.shell.shownMessages).toHaveLength(asked);
});

test('in a locked project unsaved text can only be discarded, but environments can be saved', async () => {
  const [locked] = await openFiles('a.pelm');
  const own = tab('env', { source: join(project, '.pelmor/env-public.yaml') });
  await core.bridge.state.addPanelTab('main', own);
  await core.bridge.project.setLocked(project, true);
  // Passing a text makes the close ask, and the title of the latest message tells which question
  // it was.
  const titles = async (id: string) => {
    await core.bridge.state.closePanelTab('main', id, 'text');
    return core.shell.shownMessages.at(-1)?.title;
  };
  expect(await titles(locked?.id ?? '')).toBe('Project Locked');
  expect(await titles(own.id)).toBe('Unsaved Changes');
});

test('a copy takes the first free name, its file with it', async () => {
  const { state } = core.bridge;
  await writeFile(join(project, 'notes-copy.pelm'), 'taken');
  const [notes, makefile] = await openFiles('notes.pelm', 'Makefile');
  // Starts listening before the first copy is made, or the event could pass unnoticed.
  const told = core.next('file:duplicate');
  await state.duplicatePanelTab('main', notes?.id ?? '');
  await state.duplicatePanelTab('main', makefile?.id ?? '');
  // `notes-copy.pelm` is already on disk, so the copy gets the number 2. The suffix goes before
  // the extension, or at the end when there is none.
  expect(await shown()).toBe('notes.pelm Makefile notes-copy-2.pelm Makefile-copy');
  expect(await told).toEqual([{ path: join(project, 'notes-copy-2.pelm'), name: 'notes-copy-2.pelm' }]);
  expect(await readdir(project)).toContain('Makefile-copy');
});

test('renaming gives the tab the final name', async () => {
  const [a] = await openFiles('a.pelm', 'a.pelm.txt');
  expect(await core.bridge.state.renameFile(a?.source ?? '', 'b')).toMatchObject({ success: true });
  // The files hold their old names, so reading `a.pelm` here shows that the file itself was moved.
  expect(await core.bridge.tab.getContent({ ...tab('b.pelm') })).toMatchObject({ content: 'a.pelm' });
  // The new name was given as `b` and keeps the extension. The other tab's path merely begins with
  // the old path, and must not change.
  expect(await shown()).toBe('b.pelm a.pelm.txt');
});

test('reordering takes nothing but the order from a page that may know less', async () => {
  const [a, b] = await openFiles('a', 'b', 'new');
  // Has the id of a but an outdated title, which must not reach the layout.
  const renamed = { ...tab('old name'), id: a?.id ?? '' };
  // One tab here is unknown to the layout, and `new` is missing from the list; it ends up last.
  await core.bridge.state.reorderTabs('main', [b ?? tab('b'), tab('closed'), renamed]);
  expect(await shown()).toBe('b a new');
});

test('a link opens its document once', async () => {
  const open = () => core.bridge.ipc.invoke('fileLink:open', join(project, 'x'), 'x');
  const { tabId } = await open();
  // The second call finds the tab by its path and creates none.
  expect(await open()).toEqual({ tabId, opened: false });
  expect(await shown()).toBe('x*');
});

// The repeated lines make 600,000 bytes, above the limit of 524,288, so the JSON is streamed while
// the same text as `.pelm` comes whole. `wide.txt` is far below the limit but is a single line of
// 20,001 characters. The lone byte 0xe4 is not valid UTF-8 and becomes U+FFFD, and `app` has no
// extension, so its bytes decide.
test.each<[name: string, bytes: string | Buffer, expected: object]>([
  ['a.json', '{}', { content: '{}' }],
  ['large.json', 'x\n'.repeat(300_000), { content: null, streamable: true, fullSize: 600_000 }],
  ['large.pelm', 'x\n'.repeat(300_000), { content: 'x\n'.repeat(300_000) }],
  ['wide.txt', 'x'.repeat(20_001), { content: null, streamable: true, fullSize: 20_001 }],
  ['scan.PDF', 'text', { content: null, unsupported: true }],
  ['latin.txt', Buffer.from([65, 0xe4, 66]), { content: 'A\ufffdB', notUtf8: true }],
  ['utf16.txt', Buffer.from('\ufeffÄ 😀', 'utf16le'), { content: 'Ä 😀', notUtf8: true }],
  ['data.bin', Buffer.from([65, 0, 66]), { content: null, unsupported: true }],
  ['app', 'a script', { content: 'a script' }],
])('shows %s as fits it', async (name, bytes, expected) => {
  await writeFile(join(project, name), bytes);
  const { type, source, title, id: tabId } = tab(name);
  // Compares the whole result, so an extra flag such as `notUtf8` on a plain file would fail too.
  expect(await core.bridge.tab.getContent(tab(name))).toEqual({ type, source, title, tabId, ...expected });
});

test('a missing document has no content, and an id that is a path no draft', async () => {
  expect(await core.bridge.tab.getContent(tab('gone'))).toMatchObject({
    content: null,
    problem: 'It was moved or deleted.',
  });
  // The id belongs to no tab, so the save is refused before anything is written.
  await expect(core.bridge.autosave.save('../settings', 'x')).rejects.toThrow();
});

// Windows has no `mkfifo`.
test.skipIf(process.platform === 'win32')('a pipe is not waited for', async () => {
  const [pipe] = await openFiles('pipe');
  // The tab is opened on an ordinary file, which the pipe then replaces, because `openFiles`
  // writes to the path and writing to a pipe would wait for a reader.
  await rm(join(project, 'pipe'));
  execFileSync('mkfifo', [join(project, 'pipe')]);
  expect(await core.bridge.tab.getContent(tab('pipe'))).toMatchObject({ content: null });
  await expect(core.bridge.state.duplicatePanelTab('main', pipe?.id ?? '')).rejects.toThrow('is no file');
});

test('the history tabs come and go with the setting', async () => {
  const { sidebar } = core.bridge;
  const types = async (side: 'left' | 'right') => (await sidebar.getTabs(side)).tabs.map(({ type }) => type);
  const history = (await sidebar.getTabs('right')).tabs.find(({ type }) => type === 'history');
  // Makes the history tab active, so that turning the setting off takes away the very tab on show
  // and another must become active.
  await sidebar.activateTab('right', history?.id ?? '');
  await sidebar.setHistoryEnabled(false);
  expect(await types('left')).toEqual(['fileExplorer', 'gitSourceControl', 'extensionBrowser']);
  const { tabs, activeTabId } = await sidebar.getTabs('right');
  // The remaining tab is also the active one, so the panel is not left pointing at a tab that has
  // gone.
  expect(tabs).toEqual([{ type: 'responsePanel', id: activeTabId }]);
  await sidebar.setHistoryEnabled(true);
  expect(await types('left')).toContain('globalHistory');
});
