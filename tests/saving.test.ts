/*
 * Checks that typed text is never lost and never overwrites another program's work, by comparing
 * the editor with the files on disk. Tests type through the real keyboard, change files behind the
 * application's back, and hold file calls to make saves, questions and closing overlap. The
 * helpers work on the shared application and page, which start sets together; after a restart, a
 * crash or a move to another window, page has to be assigned again. A quit or restart that brings
 * up a question is started without await, answered, and awaited only then.
 */
import { appendFile, mkdir, readdir, readFile, rename, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Locator, Page } from 'playwright-core';
import { afterEach, expect, test, vi } from 'vitest';
import { Application } from './harness';

let application: Application;
let page: Page;
/**
 * Resolved at each call, because the project folder differs from test to test. An empty name gives
 * the folder itself.
 */
const at = (name: string) => join(application.project ?? '', name);
const onDisk = (name: string) => readFile(at(name), 'utf8');
/**
 * Compares the whole file, so a lost line break or an extra one fails too. It retries, since a
 * save ends some time after its key.
 */
const holds = (name: string, text: string) =>
  vi.waitFor(async () => expect(await onDisk(name)).toBe(text), { timeout: 10_000 });
const shows = (editor: Locator, text: string) =>
  vi.waitFor(async () => expect(await editor.innerText()).toContain(text), { timeout: 10_000 });

async function start(files: Record<string, string>, settings?: Record<string, unknown>): Promise<void> {
  application = await Application.start({ files, settings });
  page = application.page;
}
afterEach(() => application.close());

/**
 * The text goes to the very beginning, and the cursor stays right behind it. Several tests go on
 * typing from there.
 */
async function type(editor: Locator, text: string): Promise<void> {
  await editor.focus();
  await page.keyboard.press('Control+Home');
  await page.keyboard.type(text);
}
/**
 * The key goes to whatever has the focus, so the editor to be saved must have it.
 */
const save = () => page.keyboard.press('Control+s');

test('a save changes what was typed and nothing else', async () => {
  // The file begins with a byte order mark and mixes both kinds of line break. The new line gets
  // \r\n like those around it, while the single \n before "end" stays as it was.
  await start({ 'windows.txt': '\ufeffone\r\ntwo\r\nthree\nend' });
  await type(await application.open('windows.txt'), '1\n');
  await save();
  await holds('windows.txt', '\ufeff1\r\none\r\ntwo\r\nthree\nend');
});

test('what is typed while a save runs stays unsaved, and is asked about', async () => {
  await start({ 'a.txt': '' });
  await type(await application.open('a.txt'), 'first');
  // The write takes a second and the seven characters of " second" about 350 ms, so they fall into
  // the running save.
  await application.hold({ 'files:write': 1000 });
  await save();
  // The save takes the text as it is when its turn comes, so the last letters have to come later than that.
  await page.keyboard.type(' second', { delay: 50 });
  // Not awaited yet: quitting ends only after the question below is answered, and an await here
  // would wait forever.
  const quit = application.quit();
  await application.answer('Save All & Quit');
  await quit;
  expect(await onDisk('a.txt')).toBe('first second');
});

test('no letter answers a question that comes while the user types', async () => {
  await start({ 'a.txt': '' });
  const editor = await application.open('a.txt');
  await type(editor, 'first');
  // The question comes after about half a second, while the nineteen characters take more than a
  // second. Letters are therefore still being typed when it opens.
  await application.hold({ 'state:closePanelTab': 500 });
  await page.keyboard.press('Control+w');
  await page.keyboard.type(' and the next words', { delay: 60 });
  await application.answer('Cancel');
  await shows(editor, 'first and the next words');
  // A letter taken as the answer "Save" would have written the file.
  expect(await onDisk('a.txt')).toBe('');
});

test('quitting waits for a slow save, and asks about nothing', async () => {
  await start({ 'a.txt': '' });
  await type(await application.open('a.txt'), 'typed');
  await application.hold({ 'files:': 4000 });
  await save();
  // Nothing answers a question here, so one that came up would keep the quit from ending.
  await application.quit();
  expect(await onDisk('a.txt')).toBe('typed');
});

test('a file that another program changed is followed, and never reverted', async () => {
  await start({ 'a.yaml': 'a: 1\nb: 2\n' }, { editor: { auto_save: true, auto_save_delay: 0 } });
  const editor = await application.open('a.yaml');
  await writeFile(at('a.yaml'), 'a: 1\nb: 2\nc: pulled\n');
  await shows(editor, 'c: pulled');
  // The first save still runs while the last letter is typed.
  await application.hold({ 'files:write': 300 });
  await type(editor, 'x');
  await page.keyboard.type('yz', { delay: 100 });
  await holds('a.yaml', 'xyza: 1\nb: 2\nc: pulled\n');
  // Not even a program that writes over our own text takes it away for good.
  await writeFile(at('a.yaml'), 'a: 1\n');
  await vi.waitFor(async () => expect(await editor.innerText()).not.toContain('pulled'), 10_000);
  // Taking over the foreign text is a step that can be undone. The undo counts as a change, so
  // auto-save writes the fuller text back.
  await page.keyboard.press('Control+z');
  await holds('a.yaml', 'xyza: 1\nb: 2\nc: pulled\n');
});

test('auto-save waits for the last change, and saves tabs behind too', async () => {
  await start({ 'a.txt': '', 'b.txt': '' }, { editor: { auto_save: true, auto_save_delay: 2 } });
  await type(await application.open('a.txt'), 'typed');
  const b = await application.open('b.txt');
  await type(b, '1');
  // Read right after the key, before the delay is over: the draft must not be on disk yet.
  expect(await onDisk('b.txt')).toBe('');
  // The tab of a.txt is behind that of b.txt by now and is saved all the same.
  await holds('a.txt', 'typed');
  await holds('b.txt', '1');
});

test('a file that changed below a draft asks once which text stays', async () => {
  await start({ 'a.yaml': 'a: 1\n', 'b.yaml': 'b: 1\n', '.gitignore': 'a\nb\nc\n' });
  const a = await application.open('a.yaml');
  await type(a, '# mine\n');
  await writeFile(at('a.yaml'), 'a: pulled\n');
  await page.getByText('Another program changed this file').waitFor();
  // While the choice is open, a save must not decide it: it only says that the file has changed,
  // and the disk keeps the pulled text.
  await save();
  await page.getByText('a.yaml has changed on disk since it was opened').waitFor();
  expect(await onDisk('a.yaml')).toBe('a: pulled\n');
  await page.getByRole('button', { name: 'Keep My Changes' }).click();
  await save();
  // The typed line and the pulled change meet at the same place, so keeping one's own text drops
  // "a: pulled".
  await holds('a.yaml', '# mine\na: 1\n');

  const b = await application.open('b.yaml');
  await type(b, '# mine\n');
  await writeFile(at('b.yaml'), 'b: pulled\n');
  await page.getByRole('button', { name: "Take the File's Text" }).click();
  await shows(b, 'b: pulled');
  // Even then what was typed can be had back.
  await page.keyboard.press('Control+z');
  await shows(b, '# mine');

  // Changes in other lines than one's own need no choice between them.
  await type(await application.open('.gitignore'), 'mine\n');
  await writeFile(at('.gitignore'), 'a\nb\npulled\n');
  await page.locator('[role=tabpanel]:visible').getByRole('button', { name: 'Keep My Changes' }).click();
  await save();
  await holds('.gitignore', 'mine\na\nb\npulled\n');
  // The cursor was at the start of "a", after the typed line, and the merge must leave it there:
  // the result is "still a".
  await page.keyboard.type('still ');
  await save();
  await holds('.gitignore', 'mine\nstill a\nb\npulled\n');
});

test('kept changes join those that a colleague made elsewhere in the document, and the cursor stays', async () => {
  await start({ 'a.pelm': 'One\n\n- Two\n- Three\n- Four\n' });
  const document = await application.open('a.pelm');
  await type(document, 'Mine: ');
  await document.getByText('Four').click();
  await page.keyboard.press('End');
  await page.keyboard.type(', mine');
  // The new item lands between the two places that were typed in, which moves the line with the
  // cursor down by one.
  await writeFile(at('a.pelm'), 'One\n\n- Added\n- Two\n- Three\n- Four\n');
  await page.getByRole('button', { name: 'Keep My Changes' }).click();
  await shows(document, 'Added');
  // Typed without another click, so it shows whether the cursor went along with its line.
  await page.keyboard.type(' still');
  expect((await document.innerText()).split(/\s*\n\s*/)).toEqual([
    'Mine: One',
    'Added',
    'Two',
    'Three',
    'Four, mine still',
  ]);
  await save();
  await vi.waitFor(async () => expect(await onDisk('a.pelm')).toContain('Four, mine still'));
});

test('a tab begins with what its file holds, though other documents have closed its editor since then', async () => {
  const others = [...'abcdefgh'].map((name) => `${name}.pelm`);
  await start({ 'first.pelm': 'old', ...Object.fromEntries(others.map((name) => [name, ''])) });
  const first = await application.open('first.pelm');
  await application.open('a.pelm');
  await writeFile(at('first.pelm'), 'pulled');
  // The tab is behind another, so its panel can only be attached, not visible. Waiting for it
  // makes sure that the change was taken in before the editor is closed.
  await page.locator('[role=tabpanel]', { hasText: 'pulled' }).waitFor({ state: 'attached' });
  // Opens enough documents that the first one loses its editor, and its tab has to build a new
  // one.
  for (const name of others) await application.open(name);
  // With hashing slowed down, the typing starts before any check of the file by its hash is back.
  // The text must be the pulled one from the beginning.
  await application.hold({ 'files:hash': 1000 });
  await type(await application.open('first.pelm'), 'typed, ');
  await shows(first, 'typed, pulled');
});

test('what was typed can be undone after a look at another kind of tab, also when the file changed meanwhile', async () => {
  await start({ 'a.pelm': 'old' });
  const editor = await application.open('a.pelm');
  await type(editor, 'typed, ');
  await save();
  await vi.waitFor(async () => expect(await onDisk('a.pelm')).toContain('typed, old'), { timeout: 10_000 });
  await page.getByRole('tab', { name: 'Extensions' }).click();
  await page.getByRole('article').first().click();
  await editor.waitFor({ state: 'hidden' });
  await appendFile(at('a.pelm'), '\npulled\n');
  // The change has to arrive while the editor is hidden, or it would be an ordinary update of an
  // open document.
  await page.locator('[role=tabpanel]', { hasText: 'pulled' }).waitFor({ state: 'attached' });
  await application.open('a.pelm');
  // Two steps have to lead back over both the pulled line and the typed words, to exactly "old".
  await page.keyboard.press('Control+z');
  await page.keyboard.press('Control+z');
  await vi.waitFor(async () => expect(await editor.innerText()).toBe('old'), { timeout: 10_000 });
});

test('a save that fails says why, and the text stays', async () => {
  await start({ 'folder/a.txt': 'a' });
  const editor = await application.open('folder/a.txt');
  await type(editor, 'typed ');
  // Moves the whole project folder to a sibling path, so the save has no place to write to.
  await rename(at(''), at('../elsewhere'));
  await save();
  await page.getByText('its folder does not exist any more').waitFor();
  // With the project there again, the save brings back the folder inside it.
  await mkdir(at(''));
  await save();
  await holds('folder/a.txt', 'typed a');
});

test('a file that was deleted below its tab is told of, and a save brings it back', async () => {
  await start({ 'a.txt': 'a' });
  const editor = await application.open('a.txt');
  await rm(at('a.txt'));
  await page.getByText('This file has been deleted.').waitFor();
  // Nothing is typed, so the text equals what was loaded. The save has to write it anyway because
  // the file is gone.
  await editor.focus();
  await save();
  await holds('a.txt', 'a');
  await page.getByText('This file has been deleted.').waitFor({ state: 'detached' });
});

test('a change of tab right after a key loses nothing, also in a large file', async () => {
  const lines = Array.from({ length: 450_000 }, (_, index) => `key${index}: value\n`).join('');
  await start({ 'large.yaml': lines, 'b.txt': 'b' });
  // Each chunk is delayed so that the file is still loading when Control+End is pressed. The
  // cursor must nevertheless be at the real end once everything is there.
  await application.hold({ 'files:readChunk': 200 });
  const large = await application.open('large.yaml');
  await large.getByText('key0').waitFor();
  await large.focus();
  await page.keyboard.press('Control+End');
  await page.getByRole('progressbar', { name: 'Loading' }).waitFor({ state: 'detached' });
  await page.keyboard.type('last: 1');
  // Follows the last key at once, so a change that the editor has not yet passed on would be lost
  // here.
  await application.open('b.txt');
  const quit = application.quit();
  await application.answer('Save All & Quit');
  await quit;
  expect(await onDisk('large.yaml')).toBe(`${lines}last: 1`);
});

test('a locked project names what it would not save, and keeps it', async () => {
  await start({ 'a.txt': 'a' });
  const editor = await application.open('a.txt');
  // The function runs inside the page, where outer variables do not exist, so the project's path
  // is handed over as an argument.
  await page.evaluate((root) => {
    const { bridge } = globalThis as unknown as {
      bridge: { project: { setLocked: (...of: unknown[]) => void } };
    };
    return bridge.project.setLocked(root, true);
  }, application.project);
  await type(editor, 'typed ');
  await save();
  await page.getByText('Project is locked').waitFor();
  const quit = application.quit();
  // The quit is cancelled further down and may reject. Without a handler that would count as an
  // unhandled rejection and fail the test run.
  quit.catch(() => {});
  await application.answer('Save All & Quit');
  await page.getByText('"a.txt" could not be saved.').waitFor();
  await application.answer('Cancel');
  await shows(editor, 'typed a');
  expect(await onDisk('a.txt')).toBe('a');
});

test('new documents outlive the application before they have files, also those that do not show', async () => {
  await start({ 'a.txt': '' });
  for (const text of ['one idea', 'another']) {
    await page.keyboard.press('Control+n');
    // The key's document is still to come, and these letters are for it.
    await page.keyboard.type(text);
    await shows(page.getByRole('textbox').first(), text);
  }
  // A copy is kept a moment after the last key.
  const copies = join(application.userData, 'autosave');
  // Both copies have to be on disk before the restart, or it would test only how fast they are
  // made.
  await vi.waitFor(async () => expect(await readdir(copies)).toHaveLength(2), { timeout: 10_000 });
  const restarted = application.restart();
  // Declining to save must not throw away documents that have no file yet: both are looked for
  // after the restart.
  await application.answer("Don't Save");
  await restarted;
  page = application.page;
  await shows(page.getByRole('textbox').first(), 'another');
  // Its tabs go with the window, so it must ask about both.
  await application.chooseMenu('File', 'Close and Forget Window');
  await page.getByText('2 tabs have unsaved changes.').waitFor();
  await application.answer('Cancel');
  await page.getByRole('tab', { name: 'untitled.pelm' }).click();
  await shows(page.getByRole('textbox').first(), 'one idea');
});

test('the Save dialog of a new document that comes late takes no letters of its text', async () => {
  await start({ 'a.txt': '' });
  await page.keyboard.press('Control+n');
  const text = page.getByRole('textbox').first();
  await type(text, 'One half, ');
  // The 31 characters take about 930 ms, so with this delay the dialog opens in the middle of
  // them, and none may end up in its name field.
  await application.hold({ '': 300 });
  await page.keyboard.press('Control+s');
  await page.keyboard.type('and another that takes a second', { delay: 30 });
  await page.getByRole('dialog', { name: 'Save File' }).waitFor();
  await shows(text, 'One half, and another that takes a second');
});

test('what is typed into files outlives a crash, until it is decided about', async () => {
  await start({ 'a.txt': 'a', 'b.txt': 'b', 'c.txt': 'c' });
  const folder = () => join(application.userData, 'autosave');
  const copies = async () => {
    const paths = (await readdir(folder())).map((name) => join(folder(), name));
    // Sorted because the order of the folder's entries says nothing about the order of the tabs.
    return (
      await Promise.all(paths.map(async (path) => JSON.parse(await readFile(path, 'utf8')).text))
    ).sort();
  };
  const tab = (name: string) => page.getByRole('tab', { name });
  const text = (name: string) => page.getByRole('tabpanel', { name }).getByRole('textbox');
  for (const name of ['a.txt', 'b.txt', 'c.txt']) await type(await application.open(name), 'typed ');
  // The key reaches only the tab in front, c.txt, so its copy goes away while those of a.txt and
  // b.txt remain.
  await save();
  await holds('c.txt', 'typed c');
  await expect.poll(copies, { timeout: 10_000 }).toEqual(['typed a', 'typed b']);

  // Another program writes to a file while nobody looks.
  await application.crash(() => writeFile(at('b.txt'), 'pulled'));
  page = application.page;
  expect(await onDisk('a.txt')).toBe('a');
  const marks = () =>
    Promise.all(['a.txt', 'b.txt', 'c.txt'].map((name) => tab(name).getAttribute('aria-description')));
  await expect.poll(marks, { timeout: 10_000 }).toEqual(['Unsaved changes', 'Unsaved changes', null]);
  await tab('a.txt').click();
  await shows(text('a.txt'), 'typed a');
  await text('a.txt').focus();
  // Typed without moving the cursor. "typed here a" shows that its place came back along with the
  // text.
  await page.keyboard.type('here ');
  await save();
  await holds('a.txt', 'typed here a');

  await tab('b.txt').click();
  await shows(text('b.txt'), 'typed b');
  await page.getByText('Another program changed this file').waitFor();
  // The conflict is still recognised after the crash, so the draft does not overwrite what was
  // written in between.
  await save();
  expect(await onDisk('b.txt')).toBe('pulled');
  const restarted = application.restart();
  await application.answer("Don't Save");
  await restarted;
  page = application.page;
  await shows(text('b.txt'), 'pulled');
  // Saved or given up, every draft has been decided about, so no copy may be left to come back at
  // the next start.
  expect(await readdir(folder())).toEqual([]);
});

test('the first of nine files comes back with its place, and with what was typed there', async () => {
  const names = Array.from({ length: 9 }, (_, index) => `${index}.txt`);
  // Lines have between 0 and 59 extra words, so their heights can differ, and a place worked out
  // from an average height would be off.
  const long = Array.from({ length: 3000 }, (_, index) => `line ${index} ${'word '.repeat(index % 60)}`);
  await start(Object.fromEntries(names.map((name) => [name, long.join('\n')])));
  const first = await application.open('0.txt');
  await first.focus();
  await page.keyboard.press('Control+End');
  for (let pages = 0; pages < 5; pages += 1) await page.keyboard.press('PageUp');
  await page.keyboard.type('HERE');
  for (const name of names.slice(1)) await application.open(name);
  // Proves that the editor itself is gone after eight more files. Otherwise the rest would only
  // test a hidden editor.
  await expect.poll(() => first.count()).toBe(0);
  await page.getByRole('tab', { name: '0.txt' }).click();
  await page.getByText(/HERE/).waitFor();
  // Goes to the restored cursor without a click, and has to land right behind "HERE".
  await page.keyboard.type('!');
  await shows(first, 'HERE!');
});

test('closing saves a draft as typed, also JSON that looks like a document, and fails as a save by key does', async () => {
  const json = '{"type":"doc","content":[{"type":"paragraph"}]}';
  await start({ 'comment.json': json, 'b.txt': 'b', 'c.txt': 'c' });
  // Types nothing; it only sets the focus and the cursor, so that the one change is the space at
  // the end of the line.
  await type(await application.open('comment.json'), '');
  await page.keyboard.press('End');
  await page.keyboard.type(' ');
  await page.keyboard.press('Control+w');
  // The core waits longer for a slow save than for a page that has gone silent.
  await application.hold({ 'files:write': 4000 });
  await application.answer('Save');
  await page.getByRole('tab', { name: 'comment.json' }).waitFor({ state: 'detached' });
  await application.hold({});
  await holds('comment.json', `${json} `);

  // Whoever goes on in the text while it is saved keeps its tab.
  const text = await application.open('c.txt');
  await type(text, 'first ');
  await page.keyboard.press('Control+w');
  await application.hold({ 'files:write': 1500 });
  await application.answer('Save');
  // The question is answered and the write held for 1.5 seconds, so this typing falls between the
  // start of the save and the closing of the tab.
  await text.click();
  await page.keyboard.press('Control+Home');
  await page.keyboard.type('second ');
  // The file gets the text as it was when the save was chosen. The later letters stay in the tab
  // as a new draft.
  await holds('c.txt', 'first c');
  await application.hold({});
  // Gives the tab time to close by mistake before it is looked at.
  await page.waitForTimeout(500);
  await shows(page.getByRole('textbox', { name: 'Text' }), 'second first c');

  await type(await application.open('b.txt'), 'typed ');
  await page.keyboard.press('Control+w');
  await page.getByText('Do you want to save changes made to b.txt?').waitFor();
  // The file changes while the question is open. "Save" then has to refuse as Control+s does, and
  // keep the tab with its text.
  await writeFile(at('b.txt'), 'from outside');
  await application.answer('Save');
  await page.getByText('b.txt is not saved').waitFor();
  expect(await onDisk('b.txt')).toBe('from outside');
  await shows(page.getByRole('textbox', { name: 'Text' }), 'typed b');
});

test('a draft that moves to another window during a save still belongs to its file', async () => {
  await start({ 'a.txt': 'a' });
  const showProject = (folder: string) => `bridge.state.setActiveProject(${JSON.stringify(folder)})`;
  await type(await application.open('a.txt'), 'first ');
  // The save stays under way while the draft changes windows, and the letters typed after it exist
  // only in the editor and its copy.
  await application.hold({ 'files:write': 60_000 });
  await save();
  await page.keyboard.type('second ');
  // Its copy is made.
  await vi.waitFor(async () => expect(await readdir(join(application.userData, 'autosave'))).toHaveLength(1));
  await page.evaluate(showProject(application.home));
  // A second start with the same user data opens another window in the running application, which
  // the page count below confirms.
  await application.startAgain(application.userData, '.');
  await vi.waitFor(() => expect(application.pages).toHaveLength(2), { timeout: 10_000 });
  const other = application.pages.find((candidate) => candidate !== page) as Page;
  await other.waitForSelector('#main-editor');
  // Not awaited, because the switch may have to wait for the held save, which is let go only two
  // steps later.
  const moved = other.evaluate(showProject(application.project ?? ''));
  await other.waitForTimeout(300);
  await application.hold({});
  await moved;
  await shows(other.getByRole('textbox', { name: 'Text' }), 'first second a');
  // From here the keyboard helpers must act on the second window, which now has the draft.
  page = other;
  await page.getByRole('textbox', { name: 'Text' }).focus();
  await save();
  await holds('a.txt', 'first second a');
});
