import { readdir, rename } from 'node:fs/promises';
import { join } from 'node:path';
import type { Locator, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { Application } from './harness';

let application: Application;
let page: Page;
let project: string;

const aliasBomb = ['openapi: 3.0.0', 'l0: &l0 [a]']
  .concat([...Array(12).keys()].map((n) => `l${n + 1}: &l${n + 1} [${Array(9).fill(`*l${n}`).join()}]`))
  .join('\n');

beforeAll(async () => {
  application = await Application.start({
    files: { 'a.txt': 'alpha', 'b.txt': 'beta', 'bomb.yaml': aliasBomb, 'sub/c.txt': '' },
  });
  page = application.page;
  project = application.project ?? '';
});
afterAll(() => application.close());

const expectFocus = (element: Locator) =>
  expect.poll(() => element.and(page.locator(':focus')).count(), { timeout: 5000 }).toBe(1);
const tree = () => page.getByRole('tree', { name: 'Files' });

async function dropFile(path: string, target: Locator): Promise<void> {
  const { x = 0, y = 0 } = (await target.boundingBox()) ?? {};
  const session = await page.context().newCDPSession(page);
  const data = { items: [], files: [path], dragOperationsMask: 1 };
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
    await session.send('Input.dispatchDragEvent', { type, x: x + 20, y: y + 10, data });
  }
}

test('the keyboard returns to the editor after a menu or a resize', async () => {
  const text = await application.open('a.txt');
  await text.click();
  await application.chooseMenu('File', 'Save');
  await expectFocus(text);
  await page.getByRole('tab', { name: 'a.txt' }).click({ button: 'right' });
  await page.getByRole('menu').press('Escape');
  await expectFocus(text);
  await page.getByRole('separator').first().hover();
  await page.mouse.down();
  await page.mouse.move(300, 300, { steps: 2 });
  await page.mouse.up();
  await expectFocus(text);
});

test('Tab leads from Find to Replace, and showing the explorer focuses its tree', async () => {
  await (await application.open('a.txt')).press('Control+h');
  await page.getByRole('textbox', { name: 'Find' }).press('Tab');
  await expectFocus(page.getByRole('textbox', { name: 'Replace' }));
  await page.keyboard.press('Escape');
  await page.keyboard.press('Control+Shift+E');
  await page.keyboard.press('Control+Shift+E');
  await expectFocus(tree());
  await page.keyboard.press('Control+Shift+F');
  await tree().waitFor({ state: 'hidden' });
  await page.keyboard.press('Control+Shift+E');
  await expectFocus(tree());
});

test('a find bar that was left open takes no letters from a new document', async () => {
  await (await application.open('b.txt')).press('Control+f');
  await page.getByRole('textbox', { name: 'Find' }).press('Control+,');
  await page.getByRole('tab', { name: 'Settings', selected: true }).waitFor();
  await page.keyboard.press('Control+n');
  await page.keyboard.type('harbour');
  await page.locator('.pelmor-document:focus').getByText('harbour').waitFor();
  await page.keyboard.press('Escape');
});

test('keys scroll a text that is only read, and Tab leads back to it', async () => {
  await application.chooseMenu('Help', 'Documentation');
  const scroller = page.locator('[role=tabpanel] :focus', { hasText: 'Using Pelmor' });
  await scroller.press('PageDown');
  await expect.poll(() => scroller.evaluate((element) => element.scrollTop)).toBeGreaterThan(0);
  await page.keyboard.press('Tab');
  await page.keyboard.press('Shift+Tab');
  await scroller.waitFor();
});

test('Escape gives up a name that was refused', async () => {
  await page.getByRole('treeitem', { name: 'b.txt' }).click();
  await tree().press('F2');
  const field = tree().getByRole('textbox');
  await field.fill('a.txt');
  await field.press('Enter');
  await page.getByText('Name already exists').waitFor();
  await field.press('Escape');
  await expectFocus(tree());
  expect(await readdir(project)).toContain('b.txt');
});

test('a zoomed page is laid out anew, and a drop hits what is under the pointer', async () => {
  const width = () => page.evaluate<number>('innerWidth');
  const unzoomed = await width();
  await page.keyboard.press('Control+=');
  await page.keyboard.press('Control+=');
  await expect.poll(width).toBeCloseTo(unzoomed / 1.2, -1);
  await dropFile(join(project, 'b.txt'), page.getByRole('treeitem', { name: 'sub' }));
  await expect.poll(() => readdir(join(project, 'sub'))).toContain('b.txt');
  await page.keyboard.press('Control+0');
  await expect.poll(width).toBe(unzoomed);
});

test('a file that is dropped on the code editor leaves its text alone', async () => {
  await dropFile(join(project, 'b.txt'), await application.open('a.txt'));
  // The file would be read and inserted by now.
  await application.open('b.txt');
  expect(await (await application.open('a.txt')).textContent()).toBe('alpha');
});

test('the check of an alias bomb is stopped', async () => {
  const started = page.waitForEvent('worker');
  await application.open('bomb.yaml');
  await (await started).waitForEvent('close');
  await page.locator('.cm-lint-marker-error').waitFor();
});

test('the explorer shows a project that comes back', async () => {
  await rename(project, `${project}-away`);
  await page.getByText("is missing or can't be read").waitFor();
  await rename(`${project}-away`, project);
  await page.getByRole('treeitem', { name: 'a.txt' }).waitFor();
});

test('the file chooser has a working menu, and Enter chooses the folder that it shows', async () => {
  await page.keyboard.press('Control+o');
  const path = page.getByRole('combobox', { name: 'Path' });
  await expect.poll(() => path.inputValue()).not.toBe('');
  await path.click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'Select All' }).click();
  await path.click({ button: 'right' });
  await page.getByRole('menu').waitFor();
  await page.getByRole('heading', { name: 'Open Folder' }).click();
  await page.getByRole('menu').waitFor({ state: 'detached' });
  await path.fill(join(project, 'sub'));
  await path.press('Enter');
  await path.press('Enter');
  await page.getByRole('treeitem', { name: 'c.txt', level: 1 }).waitFor();
});
