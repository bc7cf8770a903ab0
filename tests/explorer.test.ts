/*
 * Tests the file explorer with real files: opening, renaming, moving, deleting, dragging and
 * dropping, by keyboard and by mouse. Every test starts its own application on its own set of
 * files, and the hook after it closes that application again. Results are checked on both sides,
 * in the rows of the tree and in the folders on disk. Some tests delay calls or answers of the
 * core with application.hold, to see what becomes of input that arrives while an operation is
 * still under way.
 */
import { execFileSync } from 'node:child_process';
import { mkdir, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Locator, Page } from 'playwright-core';
import { afterEach, expect, test, vi } from 'vitest';
import { Application } from './harness';

let application: Application;
let page: Page;
const at = (name: string) => join(application.project ?? '', name);
/**
 * The match is exact because names here contain one another, such as "a" and "a.txt".
 */
const row = (name: string) => page.getByRole('treeitem', { name, exact: true });
const press = async (...keys: string[]) => {
  for (const key of keys) await page.keyboard.press(key);
};
/**
 * For checks that throw until they hold: the call is repeated until it passes or ten seconds are
 * over.
 */
const eventually = (check: () => Promise<void>) => vi.waitFor(check, { timeout: 10_000 });

async function start(files: Record<string, string>): Promise<void> {
  application = await Application.start({ files });
  page = application.page;
  await page.getByRole('tree', { name: 'Files' }).waitFor();
}
afterEach(() => application.close());

/** The rows from the top, each with as many dots as it is deep. */
async function rows(): Promise<string[]> {
  // Rows are sorted by their place on screen, as their order in the document need not be the same.
  // The level counts from 1, so a file in a top folder has level 2 and gets one dot.
  const found = await page.getByRole('treeitem').evaluateAll((items) =>
    items.map((item) => ({
      top: item.getBoundingClientRect().top,
      name: '.'.repeat(Number(item.ariaLevel) - 1) + item.ariaLabel,
    })),
  );
  return found.sort((one, other) => one.top - other.top).map(({ name }) => name);
}
/**
 * Compares the whole tree, so an unexpected row fails as well. Without arguments it waits for an
 * empty tree.
 */
const shows = (...expected: string[]) => eventually(async () => expect(await rows()).toEqual(expected));

/**
 * The pointer moves twice over the target, because one move may only enter it, and the drop needs
 * a drag that has also moved above it.
 */
async function drag(from: Locator, to: Locator): Promise<void> {
  await from.hover();
  await page.mouse.down();
  await to.hover();
  await to.hover({ position: { x: 60, y: 12 } });
  await page.mouse.up();
}

test('files are opened, renamed, moved and deleted with keys alone', async () => {
  await start({ 'api/users.pelm': '', 'docs/a.md': '', 'readme.md': '' });
  await page.getByRole('tree').focus();
  // Home goes to "api" and the right arrow opens it; the next right arrow steps into its first
  // file.
  await press('Home', 'ArrowRight');
  await shows('api', '.users.pelm', 'docs', 'readme.md');
  await press('ArrowRight', 'F2');
  // Typing replaces the name but not the extension, which is why "people" becomes "people.pelm".
  await page.keyboard.type('people');
  await press('Enter');
  await row('people.pelm').waitFor();

  // The letter moves the focus to "docs" by its first character, so the cut file is pasted there.
  await press('Control+x', 'd', 'Control+v');
  await shows('api', 'docs', '.a.md', '.people.pelm', 'readme.md');
  expect(await readdir(at('docs'))).toEqual(['a.md', 'people.pelm']);

  // The moved file must have the focus in its new folder, as Delete is pressed without choosing it
  // again.
  await press('Delete');
  await application.answer('Delete');
  await shows('api', 'docs', '.a.md', 'readme.md');
  expect(await readdir(at('docs'))).toEqual(['a.md']);

  await page.getByRole('tree').focus();
  await press('End', 'Enter');
  await page.getByRole('tabpanel', { name: 'readme.md' }).getByRole('textbox').waitFor();
  // There is no click into the text: opening with Enter has to put the cursor there.
  await page.keyboard.type('typed at once');
  await page.getByText('typed at once').waitFor();
});

test('what is selected and typed while a rename takes its time stays', async () => {
  await start({ 'api/a.txt': '', 'b.txt': '', 'c.txt': '', 'd.txt': '' });
  // The core has renamed, and its answer is still on the way.
  const holdRenames = () => application.hold({ 'answer:state:renameFile': 60_000 });
  // The answer is held for a minute, longer than the steps in between take, so the rename ends
  // when release lets it.
  await holdRenames();
  // Lifts the delay, waits until no rename is left without its answer, and then sets the delay
  // again for the next rename.
  const release = async () => {
    await application.hold({});
    const isAnswered = `bridge.processMonitor.getActive()
      .then((calls) => calls.every(({ channel, status }) => channel !== 'state:renameFile' || status === 'done'))`;
    await expect.poll(() => page.evaluate(isAnswered)).toBe(true);
    // The explorer, which reads the folder before it ends the rename, asks first.
    await page.evaluate(`bridge.files.expandDir(${JSON.stringify(at(''))})`);
    await holdRenames();
  };
  // Waits for the file under its new name, not for the answer: its empty text means that it is
  // there, null that it is not yet.
  const rename = async (to: string) => {
    await press('F2');
    await page.keyboard.type(to);
    await press('Enter');
    await expect.poll(() => readFile(at(`${to}.txt`), 'utf8').catch(() => null)).toBe('');
    // Once the tree has heard of it, no row moves away from below the pointer.
    await expect
      .poll(async () => (await page.getByRole('treeitem').allInnerTexts()).slice(1))
      .toEqual((await readdir(at(''))).filter((name) => name.endsWith('.txt')).sort());
  };

  await row('b.txt').click();
  await page.getByRole('tabpanel', { name: 'b.txt' }).waitFor();
  await page.getByRole('tree').focus();
  await rename('one');
  await row('c.txt').click();
  await row('d.txt').click({ modifiers: ['Control'] });
  // The question lists what is selected, so it tells whether both files still are, and cancelling
  // leaves them in place.
  const offersToDeleteBoth = async () => {
    await press('Delete');
    await page.getByText('• c.txt\n• d.txt').waitFor();
    await application.answer('Cancel');
  };
  // Asked before and after the rename ends: its late end must not move the selection back to the
  // renamed file.
  await offersToDeleteBoth();
  await release();
  await offersToDeleteBoth();

  await row('c.txt').click();
  await rename('two');
  await row('api').click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'New file...' }).click();
  await row('a.txt').waitFor();
  await page.locator('input:focus').waitFor();
  // The name is typed in two halves with the end of the rename between them. If the field lost its
  // focus or its text, "new.txt" would not come about.
  await page.keyboard.type('new');
  await release();
  await row('two.txt').waitFor();
  await page.keyboard.type('.txt');
  await press('Enter');
  await shows('api', '.a.txt', '.new.txt', 'd.txt', 'one.txt', 'two.txt');
});

test('the field for a name opens late only for whoever waits for it', async () => {
  await start({ 'api/a.txt': '', 'b.txt': '' });
  const text = await application.open('b.txt');
  // These 50 characters at 70 milliseconds each take 3.5 seconds, well beyond the 2 seconds by
  // which the calls are held.
  const sentence = 'It goes on until after the field would have come. ';
  const choose = async (name: string, item: string) => {
    await row(name).click({ button: 'right' });
    await page.getByRole('menuitem', { name: item }).click();
  };
  await application.hold({ 'files:': 2000 });
  for (const [name, item] of Object.entries({ api: 'New file...', 'b.txt': 'Duplicate' })) {
    await choose(name, item);
    // The click into the text says that the user has moved on, so a field that opens later must
    // not take the focus.
    await text.click();
    await press('Control+End');
    await page.keyboard.type(sentence, { delay: 70 });
  }
  // The copy is made all the same, under its default name; just the field for renaming it is left
  // out.
  await row('b copy.txt').waitFor();
  expect(await text.innerText()).toBe(sentence + sentence);
  expect(await page.getByRole('treeitem').getByRole('textbox').count()).toBe(0);

  // This time nothing else is clicked, so the field has to come in spite of the delay.
  await choose('b copy.txt', 'Duplicate');
  await page.locator('input:focus').waitFor();
});

test('a new document keeps its field until its name is free, and opens', async () => {
  await start({ 'api/users.pelm': '' });
  await row('api').click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'New Pelmor file...' }).click();
  // The menu is the core's: the field comes with its answer.
  await page.locator('input:focus').waitFor();
  // With the extension added this is "users.pelm", which exists. The field stays open with the
  // error, so the name can be replaced.
  await page.keyboard.type('users');
  await press('Enter');
  await page.getByRole('alert').getByText('Name already exists').waitFor();
  await press('Control+a');
  await page.keyboard.type('orders');
  // The delay leaves a gap between Enter and the open document, and the text typed in that gap
  // must end up in the document.
  await application.hold({ 'files:': 500 });
  await press('Enter');
  await page.keyboard.type('Its text');
  await page.getByRole('tabpanel', { name: 'orders.pelm' }).getByText('Its text').waitFor();
  await shows('api', '.orders.pelm', '.users.pelm');
  expect(await readdir(at('api'))).toEqual(['orders.pelm', 'users.pelm']);
});

test('a folder is dragged into another, and the unsaved file below it follows', async () => {
  await start({ 'api/v1/notes.txt': 'old', 'archive/a.txt': '' });
  const editor = await application.open('api/v1/notes.txt');
  await editor.press('Control+Home');
  // This stays unsaved during the move, so the open editor has to learn the new path and keep its
  // text.
  await page.keyboard.type('new ');
  await row('api').click();
  await row('v1').click();
  await drag(row('v1'), row('archive'));
  // The moved folder is still open and stands above "a.txt", as folders come before files.
  await shows('api', 'archive', '.v1', '..notes.txt', '.a.txt');
  // Saving must write to the new place. If the old path were used, "api/v1" would come back and
  // "api" would not be empty.
  await editor.press('Control+s');
  await eventually(async () => expect(await readFile(at('archive/v1/notes.txt'), 'utf8')).toBe('new old'));
  expect(await readdir(at('api'))).toEqual([]);
});

test('what was typed into a deleted file goes to the trash with it', async () => {
  await start({ 'api/notes.txt': 'old' });
  const editor = await application.open('api/notes.txt');
  await editor.press('Control+Home');
  // The text is never saved by hand, yet the copy in the trash has to contain it, or deleting
  // would lose it for good.
  await page.keyboard.type('new ');
  await row('api').click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'Delete' }).click();
  await application.answer('Delete');
  await shows();
  const trash = join(application.home, '.local/share/Trash/files');
  // The trash holds the deleted folder as one entry, with the file inside. Its name is read from
  // the disk instead of being assumed.
  const [deleted = ''] = await readdir(trash);
  expect(await readFile(join(trash, deleted, 'notes.txt'), 'utf8')).toBe('new old');
  await expect.poll(() => page.getByRole('tab', { name: 'notes.txt' }).count()).toBe(0);
});

test('the tree follows other programs and git', async () => {
  await start({ 'a/1.txt': '', 'b/1.txt': '', 'c/1.txt': '' });
  for (const name of ['a', 'b', 'c']) {
    await row(name).click();
    // Its files move the rows below.
    await page.getByRole('treeitem', { name, exact: true, expanded: true }).waitFor();
  }
  // Three folders change at the same moment, and none of the changes may get lost.
  await Promise.all(['a', 'b', 'c'].map((name) => writeFile(at(`${name}/2.txt`), '')));
  await shows('a', '.1.txt', '.2.txt', 'b', '.1.txt', '.2.txt', 'c', '.1.txt', '.2.txt');
  await rm(at('b'), { recursive: true });
  await rm(at('c'), { recursive: true });
  await shows('a', '.1.txt', '.2.txt');

  // Name and address are passed with the call, so committing works on a machine where git has no
  // user set up.
  const git = (...args: string[]) =>
    execFileSync('git', ['-c', 'user.name=a', '-c', 'user.email=a@example.com', ...args], { cwd: at('') });
  const isMarked = (name: string, mark: string) =>
    eventually(async () => expect(await row(name).getByText(name).getAttribute('class')).toContain(mark));
  git('init', '-q');
  // Just "1.txt" is committed. "2.txt" is unknown to git and so marked as added, while "1.txt" is
  // marked once its changed text is saved.
  git('add', 'a/1.txt');
  git('commit', '-qm', 'first');
  await isMarked('2.txt', 'text-vcs-added');
  const editor = await application.open('a/1.txt');
  await editor.fill('changed');
  await press('Control+s');
  await isMarked('1.txt', 'text-vcs-modified');
});

test('a file dropped from outside on a taken name asks before it replaces it', async () => {
  await start({ 'api/a.txt': 'mine' });
  const outside = join(application.folder, 'outside');
  await mkdir(join(outside, 'folder'), { recursive: true });
  await writeFile(join(outside, 'a.txt'), 'theirs');
  await writeFile(join(outside, 'folder/b.txt'), 'b');
  const { x, y } = (await row('api').boundingBox()) ?? { x: 0, y: 0 };
  // Playwright's mouse can't bring in files from outside the page, so the drag is sent through the
  // DevTools protocol with real paths.
  const devtools = await page.context().newCDPSession(page);
  const files = [join(outside, 'a.txt'), join(outside, 'folder')];
  // The events come in the order of a real drag, all at the same point on the row of "api".
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
    const data = { items: [], files, dragOperationsMask: 1 };
    await devtools.send('Input.dispatchDragEvent', { type, x: x + 40, y: y + 10, data });
  }
  // Cancelling concerns the file whose name is taken. The folder dropped with it has no rival and
  // is copied with its content.
  await application.answer('Cancel');
  await shows('api', '.folder', '.a.txt');
  expect(await readFile(at('api/a.txt'), 'utf8')).toBe('mine');
  expect(await readdir(at('api/folder'))).toEqual(['b.txt']);
});

test('links follow a renamed document, with all that was typed beside them', async () => {
  const linking = (path: string) =>
    `# Orders\n\n\`\`\`pelm\n---\ntype: linkedFile\nattrs:\n  originalFile: ${path}\n---\n\`\`\`\n`;
  await start({ 'orders.pelm': linking('users.pelm'), 'users.pelm': '' });
  const editor = await application.open('orders.pelm');
  await editor.press('Control+Home');
  // The typed text isn't saved when the rename begins, so updating the link on disk alone would
  // lose it or clash with it.
  await page.keyboard.type('Typed. ');
  await row('users.pelm').click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'Rename' }).click();
  await page.locator('input:focus').waitFor();
  await page.keyboard.type('people');
  await press('Enter');
  await application.answer('Update references');
  await editor.getByRole('button', { name: 'people.pelm' }).waitFor();
  // The file must hold both the typed words and the new link. The s flag lets the pattern run
  // across the lines between them.
  await eventually(async () =>
    expect(await readFile(at('orders.pelm'), 'utf8')).toMatch(/Typed\. Orders.*originalFile: people\.pelm/s),
  );
});
