import { mkdir, readdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { Application } from './harness';

const sample = `
  import { createElement } from 'react';
  export default (context) => ({ onload() {
    const count = () => { window.clicks = (window.clicks ?? 0) + 1; };
    context.registerCommand({ id: 'count', label: 'Count up', action: count });
    context.registerCommand({ id: 'never', label: 'Count never', when: () => false, action: count });
    context.registerCommand({ id: 'fail', label: 'Sync now', action: async () => { throw new Error('No server'); } });
    context.registerStatusBarItem({ id: 'shown', icon: 'Star', label: 'Counter', position: 'left', onClick: count });
    context.registerStatusBarItem({ id: 'nowhere', icon: 'Star', label: 'Nowhere', onClick: count });
    context.registerTopBarItem({ id: 'top', icon: () => createElement('i'), tooltip: 'Top counter', onClick: count });
  } });`;

const SOON = { timeout: 10_000 };
let application: Application;
let page: Page;
beforeAll(async () => {
  application = await Application.start({
    plugins: { sample: { page: sample, manifest: { permissions: ['commandPalette'] } } },
    files: {
      'notes.pelm': 'See {{host}} here',
      'api/v2/old.txt': '',
      'data/body.json': '{"a":{{id}}, // why\n"b":[1]}',
      '.pelmor/env-public.yaml': 'local: { variables: { x: y } }',
      '.pelmor/env-eu-public.yaml': 'live: { displayName: Production, variables: { host: h } }',
      'shop/.pelmor/env-public.yaml': 'a: [',
    },
  });
  page = application.page;
});
afterAll(() => application.close());

const pathOf = (name: string) => join(application.project ?? '', name);
const onDisk = (name: string) => readFile(pathOf(name), 'utf8');
const overlay = () => page.getByRole('dialog');
const rows = () => overlay().getByRole('option').allInnerTexts();
const hasCursor = (name: string) =>
  page.locator(`[role=tabpanel][aria-label="${name}"] [contenteditable]:focus`).waitFor();
/** Without a pause, and without waiting for anything to show. */
async function type(shortcut: string, text: string): Promise<void> {
  await page.keyboard.press(shortcut);
  await page.keyboard.type(text);
}

test('letters wait for a palette whose code is still loading', async () => {
  let release = () => {};
  const released = new Promise<void>((resolve) => {
    release = resolve;
  });
  await page.route(/CommandPalette-/, (route) => released.then(() => route.continue()));
  await Promise.all([page.waitForEvent('load'), page.evaluate('void bridge.menuForceReload()')]);
  const text = await application.open('notes.pelm');
  const before = await text.innerText();
  await text.focus();
  await type('Control+P', 'oldx');
  await type('Backspace', '.t\n');
  expect(await overlay().count()).toBe(0);
  release();
  await hasCursor('old.txt');
  expect(await (await application.open('notes.pelm')).innerText()).toBe(before);
});

test('quick open and Prettify work from the keyboard, and the cursor comes back to its place', async () => {
  await (await application.open('notes.pelm')).getByText('here').click();
  await type('End', '!');
  await type('Control+P', 'old');
  await type('Escape', '?');
  await type('Control+P', 'bodyjs');
  // What a screen reader reads while the user types.
  const active = () => page.locator('[cmdk-input]').getAttribute('aria-activedescendant');
  const highlighted = overlay().getByRole('option', { selected: true });
  await expect.poll(async () => (await active()) === (await highlighted.getAttribute('id')), SOON).toBe(true);
  await page.keyboard.press('Enter');
  await hasCursor('body.json');

  const lines = () => page.locator('[aria-label="body.json"] .cm-line').allTextContents();
  await type('Control+Shift+P', 'JSON\n');
  await expect.poll(lines, SOON).toEqual(['{', '  "a": {{id}}, // why', '  "b": [', '    1', '  ]', '}']);
  await page.keyboard.press('Control+Z');
  await expect.poll(lines, SOON).toEqual(['{"a":{{id}}, // why', '"b":[1]}']);

  await type('Control+P', 'notes\n');
  await hasCursor('notes.pelm');
  await type('Control+Shift+P', 'JSON\n');
  await page.getByText('Put the cursor into a code editor first.').waitFor();
  expect(await lines()).toHaveLength(2);
  await page.keyboard.press('Control+S');
  await expect.poll(() => onDisk('notes.pelm'), SOON).toContain('See {{host}} here!?\n');
});

test('the create dialog completes folders, says why it refuses, and opens what it made', async () => {
  await type('Control+Shift+P', 'new pelmor\n../x\n');
  await overlay().getByRole('alert').getByText('inside the project').waitFor();
  await type('Control+A', 'a:b\n');
  await overlay().getByRole('alert').getByText('Invalid name').waitFor();
  expect(await overlay().getByRole('textbox').inputValue()).toBe('a:b');
  await type('Control+A', 'notes.pelm/x\n');
  await overlay().getByRole('alert').getByText('A file is where a folder should be').waitFor();
  await type('Control+A', 'AP');
  await overlay().getByText('i/', { exact: true }).waitFor();
  await page.keyboard.press('Tab');
  await overlay().getByText('v2/', { exact: true }).waitFor();
  await type('Tab', 'orders.pelm\n');
  await hasCursor('orders.pelm');
  expect(await readdir(pathOf('api/v2'))).toEqual(['old.txt', 'orders.pelm']);
});

test("plugins' commands and buttons show where they belong, and the lock refuses a save", async () => {
  await type('Control+Shift+P', 'count \n');
  expect(await rows()).toEqual(['Count up']);
  await overlay().getByRole('option').click();
  await page.keyboard.press('Escape');
  await page.getByRole('contentinfo').getByRole('button', { name: 'Counter' }).click();
  await page.getByRole('banner').getByRole('button', { name: 'Top counter' }).click();
  expect(await page.evaluate('clicks')).toBe(4);
  expect(await page.getByText('Nowhere').count()).toBe(0);
  await type('Control+Shift+P', 'sync now\n');
  await page.locator('[data-sonner-toast]').getByText('No server').waitFor();
  await page.keyboard.press('Escape');

  await page.getByRole('button', { name: 'Unlocked' }).click();
  await page.getByRole('button', { name: 'Locked', exact: true }).waitFor();
  await (await application.open('api/v2/old.txt')).fill('typed');
  await page.keyboard.press('Control+S');
  await page
    .locator('[data-sonner-toast]')
    .getByText(/locked/i)
    .first()
    .waitFor();
  expect(await onDisk('api/v2/old.txt')).toBe('');
  await page.getByRole('button', { name: 'Locked', exact: true }).click();
});

test('the pickers change profile, environment and between projects of one name', async () => {
  const titleBar = page.getByRole('banner');
  await (await application.open('notes.pelm')).locator('.variable-highlight-invalid').waitFor();
  await type('Control+Alt+E', 'profile:eu');
  await overlay().getByRole('alert').getByText('env-public.yaml').waitFor();
  await page.keyboard.press('Enter');
  await type('Control+A', 'product');
  await overlay().getByRole('option', { name: 'Production', selected: true }).waitFor();
  await page.keyboard.press('Enter');
  await titleBar.getByText('Production (eu)').waitFor();
  await page.locator('.variable-highlight-valid').waitFor();

  const other = join(application.folder, 'other', 'project');
  await mkdir(other, { recursive: true });
  await writeFile(join(other, 'second.txt'), '');
  await page.evaluate(`bridge.state.setActiveProject(${JSON.stringify(other)})`);
  await titleBar.getByText('No environment').waitFor();
  await page.keyboard.press('Control+P');
  await expect.poll(rows, SOON).toEqual(['second.txt']);
  await page.keyboard.press('Control+Alt+O');
  await expect.poll(rows, SOON).toHaveLength(2);
  await overlay().getByRole('option').filter({ hasNotText: other }).click();
  await titleBar.getByText('Production (eu)').waitFor();

  await page.keyboard.press('Control+Alt+O');
  await overlay().getByRole('option').filter({ hasText: other }).hover();
  // Screen readers reach nothing inside an option.
  expect(await overlay().locator('[role=option] button').count()).toBe(0);
  await page.keyboard.press('Tab');
  await page.keyboard.press('Enter');
  await expect.poll(rows, SOON).toEqual([expect.not.stringContaining(other)]);
});
