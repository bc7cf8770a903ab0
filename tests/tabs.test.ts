/*
 * Plays out what a user does with tabs in the running application: opening, previewing, moving,
 * closing and restarting, and above all typing while something is still on its way. Tests of the
 * second kind hold back a channel with application.hold, or slow the page down, and then act
 * inside that gap. They check that text ends up in the document it was meant for and that a late
 * arrival takes neither the view nor the keyboard. application and page are shared by the helpers,
 * so page has to be set again whenever the application is replaced or restarted.
 */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterEach, expect, test, vi } from 'vitest';
import { Application } from './harness';

let application: Application;
let page: Page;

async function start(files: Record<string, string>): Promise<void> {
  // The tests started here expect previews, so pending_tabs is switched on for them.
  application = await Application.start({ files, settings: { editor: { pending_tabs: true } } });
  page = application.page;
}
afterEach(() => application.close());

const tab = (name: string, panel = 'main') =>
  page.locator(`[data-panel=${panel}]`).getByRole('tab', { name, exact: true });

/** The tabs of a panel in their order; "*" follows the active one, "~" a preview. */
async function tabsAre(expected: string, panel = 'main'): Promise<void> {
  const tabs = page.locator(`[data-panel=${panel}] [role=tab]`);
  const shown = () =>
    tabs.evaluateAll((all) =>
      all.map((each) => {
        const isActive = each.getAttribute('aria-selected') === 'true';
        const isPreview = each.querySelector('.italic') !== null;
        return `${each.textContent}${isActive ? '*' : ''}${isPreview ? '~' : ''}`;
      }),
    );
  // Tabs change some time after the action, so the row is read again until it fits. Two tabs with
  // a previewed, active second read "a.txt b.txt*~", and an empty panel reads "".
  await vi.waitFor(async () => expect((await shown()).join(' ')).toBe(expected), { timeout: 10_000 });
}

/**
 * Uses the menu behind the first button of the path bar, which opens a file as a preview.
 */
async function chooseFromProject(name: string): Promise<void> {
  await page.getByRole('navigation', { name: 'Path' }).getByRole('button').first().click();
  await page.getByRole('menuitem', { name }).click();
}

test('tabs open, move and close, and come back after a restart with sizes and sidebar', async () => {
  await start({ 'a.txt': 'a', 'b.txt': 'b', 'c.txt': 'c', 'd.txt': 'd' });
  await application.open('a.txt');
  await chooseFromProject('b.txt');
  await tabsAre('a.txt b.txt*~');
  // A preview gives way to the next one, so b.txt disappears. A double click on the tab makes
  // c.txt stay.
  await chooseFromProject('c.txt');
  await tabsAre('a.txt c.txt*~');
  await tab('c.txt').dblclick();
  await tabsAre('a.txt c.txt*');
  await chooseFromProject('d.txt');
  // This opens b.txt as a lasting tab, so the preview of d.txt is not replaced.
  await application.open('b.txt');
  await tabsAre('a.txt c.txt d.txt~ b.txt*');

  // Dropping at 60 pixels into d.txt puts a.txt behind it.
  await tab('a.txt').dragTo(tab('d.txt'), { targetPosition: { x: 60, y: 10 }, force: true });
  await tabsAre('c.txt d.txt~ a.txt* b.txt');
  // Moves the active tab one place to the left, whereas the bracket key below only activates the
  // neighbour.
  await page.keyboard.press('Control+Shift+PageUp');
  await tabsAre('c.txt a.txt* d.txt~ b.txt');
  await tab('b.txt').click({ button: 'middle' });
  await tabsAre('c.txt a.txt* d.txt~');
  await page.keyboard.press('Control+Shift+BracketLeft');
  await tabsAre('c.txt* a.txt d.txt~');

  await page.getByRole('tab', { name: 'Source Control' }).click();
  await page.getByRole('button', { name: 'Toggle response panel' }).click();
  // The places of the dividers stand for the panel sizes. They are rounded so that fractions of a
  // pixel do not count.
  const sizes = () =>
    page
      .getByRole('separator')
      .evaluateAll((all) => all.map((each) => Math.round(each.getBoundingClientRect().x)));
  const before = await sizes();
  // A restart brings a new page, and the helpers would go on asking the old one without the next
  // line.
  await application.restart();
  page = application.page;
  await tabsAre('c.txt* a.txt d.txt~');
  await page.getByRole('tab', { name: 'Source Control', selected: true }).waitFor();
  await vi.waitFor(async () => expect(await sizes()).toEqual(before), 10_000);
});

test('closing a tab with unsaved text asks, and goes on with the keyboard where it was', async () => {
  await start({ 'a.txt': 'a', 'b.txt': 'b' });
  const file = join(application.project ?? '', 'b.txt');
  await application.open('a.txt');
  await application.open('b.txt');
  await page.keyboard.type('typed ');
  await page.keyboard.press('Control+w');
  await application.answer('Cancel');
  // Typed without a click after Cancel: the cursor must still be behind "typed ", as the saved
  // "typed on b" proves.
  await page.keyboard.type('on ');
  await tabsAre('a.txt b.txt*');
  await page.keyboard.press('Control+w');
  await application.answer('Save');
  await tabsAre('a.txt*');
  expect(await readFile(file, 'utf8')).toBe('typed on b');
  // Closing b.txt hands the keyboard to a.txt, whose cursor is at the start, hence "za".
  await page.keyboard.type('z');
  await page.getByRole('tabpanel', { name: 'a.txt' }).getByText('za').waitFor();
});

test('closing by key acts only on the panel that has the focus', async () => {
  await start({ 'a.txt': 'a', 'b.txt': 'b' });
  await application.open('a.txt');
  await application.open('b.txt');
  await page.getByRole('button', { name: 'Toggle terminal' }).click();
  await tabsAre('Terminal*', 'bottom');
  // A new terminal takes the focus once it is drawn, as a text does.
  await page.locator('.xterm textarea:focus').waitFor({ state: 'attached' });
  // Moves the focus out of the terminal, so the key has to close b.txt and leave the bottom panel
  // alone.
  await tab('b.txt').click();
  await page.keyboard.press('Control+w');
  await tabsAre('a.txt*');
  await tabsAre('Terminal*', 'bottom');
  // The text of a.txt takes the focus once it shows. Without this wait it could take it back from
  // the terminal tab below.
  await page.locator('#main-editor .cm-focused').waitFor();
  await tab('Terminal', 'bottom').focus();
  await page.keyboard.press('Control+w');
  await tabsAre('', 'bottom');
  await tabsAre('a.txt*');
  await page.getByRole('button', { name: 'Toggle terminal', pressed: false }).waitFor();
});

test('whoever clicks into a terminal while a file opens goes on there', async () => {
  await start({ 'long.pelm': 'A paragraph of words.\n\n'.repeat(20_000) });
  await page.getByRole('button', { name: 'Toggle terminal' }).click();
  const shell = page.locator('.xterm textarea:focus');
  await shell.waitFor({ state: 'attached' });
  // Measured beforehand, so that the click can follow the opening at once, with no search for an
  // element between them.
  const screen = await page.locator('.xterm-screen').boundingBox();
  await page.getByRole('treeitem', { name: 'long.pelm' }).dblclick();
  await page.mouse.click((screen?.x ?? 0) + 20, (screen?.y ?? 0) + 20);
  await page.locator('#main-editor').getByText('A paragraph of words.').first().waitFor();
  // Leaves time for the opened document to take the focus late, which is the failure looked for.
  await page.waitForTimeout(500);
  expect(await shell.count()).toBe(1);
});

test('what is typed and pasted before a tab shows is written into it, and nowhere else', async () => {
  await start({ 'a.txt': '', 'b.pelm': '' });
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write']);
  await page.evaluate('navigator.clipboard.writeText("pasted")');
  const { keyboard } = page;
  // The order counts: Control+n comes first and gets the plain untitled name, and the button's
  // document gets the numbered one. a.txt is open already and is merely switched to.
  const places = {
    'untitled.pelm': () => keyboard.press('Control+n'),
    'untitled-1.pelm': () => page.getByRole('button', { name: 'New Pelmor File' }).click(),
    'b.pelm': async () => {
      await keyboard.press('Control+p');
      await keyboard.type('b.pelm');
      await page.getByRole('option', { name: 'b.pelm' }).waitFor();
      await keyboard.press('Enter');
    },
    'a.txt': () => tab('a.txt').click(),
  };
  await application.open('a.txt');
  const session = await page.context().newCDPSession(page);
  // An eightfold slower page widens the gap between opening a document and its being shown.
  await session.send('Emulation.setCPUThrottlingRate', { rate: 8 });
  for (const [name, open] of Object.entries(places)) {
    // No wait follows, so the typing and the paste begin before the document is ready and have to
    // arrive in their order.
    await open();
    await keyboard.type('one\n');
    await keyboard.press('Control+v');
    await keyboard.type(' two');
    const text = page.getByRole('tabpanel', { name, exact: true }).getByRole('textbox').first();
    await expect.poll(() => text.innerText(), { timeout: 15_000 }).toMatch(/^one\n+pasted two\n*$/);
  }
  // Nothing was added to those that had shown before.
  for (const name of Object.keys(places)) {
    await tab(name).click();
    const text = page.getByRole('tabpanel', { name, exact: true }).getByRole('textbox').first();
    await expect.poll(() => text.innerText()).toMatch(/^one\n+pasted two\n*$/);
  }
});

test('a tab stays in sight while the core still brings it to the front', async () => {
  await start({ 'a.txt': 'a' });
  // Delays the activation by a second. The six characters below, 100 ms apart, are typed within
  // it.
  await application.hold({ 'state:activatePanelTab': 1000 });
  await page.getByRole('treeitem', { name: 'a.txt' }).dblclick();
  const text = page.getByRole('tabpanel', { name: 'a.txt', exact: true }).getByRole('textbox');
  await text.and(page.locator(':focus')).waitFor();
  await page.keyboard.type('typed ', { delay: 100 });
  expect(await text.innerText()).toBe('typed a');
});

test('a file that opens late leaves alone the text that is typed meanwhile', async () => {
  await start({ 'one.txt': '', 'two.txt': '', 'three.txt': '' });
  const row = (name: string) => page.getByRole('treeitem', { name, exact: true });
  const textOf = (name: string) => page.getByRole('tabpanel', { name, exact: true }).getByRole('textbox');
  await row('one.txt').click();
  await textOf('one.txt').waitFor();
  await tabsAre('one.txt*~');
  // 42 characters at 90 ms each take about 3.8 seconds, so the typing outlasts the delay of 2.5
  // seconds and goes on after the file has come.
  const sentence = 'It goes on until after the file has come. ';
  // Delays the opening at two different stages, with a file for each.
  for (const [channel, late] of Object.entries({ 'state:': 'two.txt', 'tab:': 'three.txt' })) {
    await application.hold({ [channel]: 2500 });
    await row(late).click();
    await textOf('one.txt').click();
    await page.keyboard.press('Control+End');
    await page.keyboard.type(sentence, { delay: 90 });
    await tab(late).waitFor();
  }
  // three.txt took the place of the preview two.txt, while one.txt became lasting when it was
  // edited.
  await tabsAre('one.txt* three.txt~');
  expect(await textOf('one.txt').innerText()).toBe(sentence + sentence);

  // Nor is what was meant for a file typed where its reader went instead.
  await application.hold({ 'state:addPanelTab': 1500 });
  await page.keyboard.press('Control+p');
  await page.keyboard.type('two.txt');
  // The click would close the list while it still searches.
  await expect.poll(() => page.getByRole('option').count()).toBe(1);
  await page.keyboard.press('Enter');
  await page.keyboard.type('meant for two');
  // Clicks away from the file that is still coming, then into one.txt. The text meant for two.txt
  // must not follow the cursor there.
  await page.mouse.click(5, 500);
  await textOf('one.txt').click();
  await tab('two.txt').waitFor();
  // By now the tab is there, and this gives misdirected text the time to show up.
  await page.waitForTimeout(300);
  expect(await textOf('one.txt').innerText()).toBe(sentence + sentence);
  await tab('two.txt').click({ button: 'middle' });
  await tabsAre('one.txt* three.txt~');

  // Whoever merely waits has the file in front.
  await row('three.txt').dblclick();
  await tabsAre('one.txt three.txt*');
  await textOf('three.txt').waitFor();
  // An empty editor may read as a single line break.
  expect(await textOf('three.txt').innerText()).toMatch(/^\n?$/);
  await page.keyboard.type('typed');
  await expect.poll(() => textOf('three.txt').innerText()).toBe('typed');

  // What is typed behind Mod+W is for the tab that shows in the end.
  await application.hold({ 'state:closePanelTab': 2000 });
  // The word is typed before the question is answered, so it has to wait for the outcome: Cancel
  // leaves three.txt in front, Don't Save brings up one.txt, and the text belongs to that one.
  for (const [answer, shown] of [
    ['Cancel', 'three.txt'],
    ["Don't Save", 'one.txt'],
  ] as const) {
    await page.keyboard.press('Control+w');
    await page.keyboard.type('after');
    await application.answer(answer);
    await expect.poll(() => textOf(shown).innerText()).toContain('after');
  }
});

test('a new document that comes late stays behind, with what was typed for it', async () => {
  await start({ 'a.txt': '', 'b.txt': '' });
  await application.open('a.txt');
  const text = await application.open('b.txt');
  // Half a second of delay, so the click on b.txt comes before the new document does.
  await application.hold({ '': 500 });
  await page.keyboard.press('Control+n');
  await page.keyboard.type('for the new one');
  await tab('b.txt').click();
  await page.keyboard.type('for b');
  await tabsAre('a.txt b.txt* untitled.pelm');
  // An exact comparison, so a single stray character from the new document's text would fail it.
  await expect.poll(() => text.innerText()).toBe('for b');
  await tab('untitled.pelm').click();
  await page
    .getByRole('tabpanel', { name: 'untitled.pelm' })
    .getByText(/^for the new one$/)
    .waitFor();
});

test("a tab's copy has the text of the moment that it was asked for", async () => {
  await start({ 'a.txt': 'a' });
  const text = await application.open('a.txt');
  await page.keyboard.type('before ');
  // The copy is requested now but made a second later. "after" is typed into the original in
  // between and must not be in the copy.
  await application.hold({ 'state:duplicatePanelTab': 1000 });
  await tab('a.txt').click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'Duplicate Tab' }).click();
  await text.click();
  await page.keyboard.type('after');
  await tab('a-copy.txt').click();
  const copy = page.getByRole('tabpanel', { name: 'a-copy.txt' }).getByRole('textbox');
  await expect.poll(() => copy.innerText()).toBe('before a');
});

test("a plugin's tab that comes late does not cover the text that is typed meanwhile", async () => {
  // The plugin adds its tab only when the page calls window.report, so the test chooses the
  // moment.
  const report = `export default (context) => ({ onload() {
    window.report = () => context.addTab('main', { id: 'report', title: 'Report', component: () => 'All well' });
  } });`;
  application = await Application.start({ files: { 'a.txt': '' }, plugins: { report } });
  page = application.page;
  const text = await application.open('a.txt');
  await application.hold({ 'tab:add': 1500 });
  // void drops the promise, so evaluate returns at once and the typing starts while the tab is
  // still held back.
  await page.evaluate('void window.report()');
  await text.click();
  // 34 characters at 70 ms each take about 2.4 seconds, longer than the delay of 1.5 seconds.
  await page.keyboard.type('typed until after the tab has come', { delay: 70 });
  await tabsAre('a.txt* Report');
  expect(await text.innerText()).toBe('typed until after the tab has come');
  // The counterpart: with no delay and nobody typing, the same call brings the tab to the front.
  await application.hold({});
  await page.evaluate('window.report()');
  await tabsAre('a.txt Report*');
});

test('a new terminal leaves the keyboard to a document that was clicked before it was drawn', async () => {
  await start({ 'a.txt': '' });
  const text = await application.open('a.txt');
  await page.getByRole('button', { name: 'Toggle terminal' }).click();
  await page.locator('.xterm textarea:focus').waitFor({ state: 'attached' });
  // Taken before the new terminal is asked for, so that the click lands before it is drawn.
  const place = await text.boundingBox();
  await page.getByRole('button', { name: 'New terminal' }).click();
  await page.mouse.click((place?.x ?? 0) + 20, (place?.y ?? 0) + 5);
  await tabsAre('Terminal Terminal*', 'bottom');
  // The second terminal is drawn now, the moment at which it would take the focus.
  await page.locator('.xterm').nth(1).waitFor();
  await page.keyboard.type('typed');
  await expect.poll(() => text.innerText()).toBe('typed');
});
