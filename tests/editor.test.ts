/*
 * Drives the editor of the running application through its page: find and replace, a text in
 * another encoding, and the problems that its checks report. The application starts once with four
 * files and closes after the last test, so the tests share one page, and each opens a file of its
 * own. Locators for gutter markers and the active line take the tab panel that is not inert, so
 * that the panel of an earlier test can't answer for the current one.
 */
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { Application } from './harness';

let application: Application;
let page: Page;
beforeAll(async () => {
  application = await Application.start({
    files: {
      'a.txt': 'one two\nTwo three\ntwofold',
      'latin.txt': '',
      'broken.json': '{\n  "a": [1,]\n}',
      'long.js': `${'const a = { b: 1 };\n'.repeat(12_000)}let c = ;\n`,
    },
  });
  page = application.page;
});
afterAll(() => application.close());

const status = (text: string) => page.getByRole('status').getByText(text, { exact: true }).waitFor();

test('finds and replaces by keyboard alone, and undoes it', async () => {
  const editor = await application.open('a.txt');
  await editor.focus();
  await page.keyboard.press('Control+f');
  await page.keyboard.type('two');
  await status('1 of 3');
  await page.keyboard.press('Enter');
  await page.keyboard.press('Enter');
  await status('3 of 3');
  await page.keyboard.press('Control+Shift+g');
  await status('2 of 3');
  await page.keyboard.press('Control+g');
  await status('3 of 3');
  // Whole words drop "twofold", which leaves "two" and "Two"; matching case then leaves "two"
  // alone.
  await page.keyboard.press('Alt+w');
  await status('1 of 2');
  await page.keyboard.press('Alt+c');
  await status('1 of 1');
  await page.keyboard.press('Alt+r');
  await page.keyboard.press('Control+a');
  // Alone, the parenthesis is an unfinished group. The text typed next completes it to a pattern
  // that captures the word before "three".
  await page.keyboard.type('(');
  await status('Invalid regex');
  await page.keyboard.type('\\w+) three');
  await page.keyboard.press('Control+h');
  await page.getByRole('textbox', { name: 'Replace' }).focus();
  // Group 1 holds "Two", and the typed backslash and n become a line break, so "Two three" ends up
  // on two lines.
  await page.keyboard.type('$1\\n3');
  await page.keyboard.press('Control+Enter');
  await expect.poll(() => editor.innerText()).toBe('one two\nTwo\n3\ntwofold');
  await page.keyboard.press('Escape');
  await page.keyboard.press('Control+z');
  await expect.poll(() => editor.innerText()).toBe('one two\nTwo three\ntwofold');
});

test('a file that is no UTF-8 can be read, and says why it is not changed', async () => {
  // Latin-1 writes the ö as the single byte F6, which can't be decoded as UTF-8 here and shows as
  // U+FFFD.
  await writeFile(join(application.project ?? '', 'latin.txt'), Buffer.from('K\u00f6ln', 'latin1'));
  const editor = await application.open('latin.txt');
  await page.getByRole('alert').getByText("This file isn't UTF-8 text.").waitFor();
  await editor.focus();
  await page.keyboard.type('x');
  await expect.poll(() => editor.innerText()).toBe('K\ufffdln');
});

test('a problem shows in the gutter and is told by keyboard', async () => {
  const editor = await application.open('broken.json');
  await editor.focus();
  await page.locator('[role=tabpanel]:not([inert]) .cm-lint-marker').waitFor();
  // The results of a slower check close what the first one has opened.
  await expect
    .poll(async () => {
      // Every try starts from the top again, so that F8 doesn't go on from where the last try left
      // the cursor.
      await page.keyboard.press('Control+Home');
      await page.keyboard.press('F8');
      return page.getByText("Unexpected token ']'", { exact: true }).isVisible();
    })
    .toBe(true);
  // It goes where the problem is, of which the browser's parser says nothing.
  await expect
    .poll(() => page.locator('[role=tabpanel]:not([inert]) .cm-activeLine').innerText())
    .toBe('  "a": [1,]');
});

test('a long text has only the problems that are in it, also where it has not been shown at first', async () => {
  const editor = await application.open('long.js');
  await editor.focus();
  // The text ends with a line break, so the cursor lands on an empty last line, and the active
  // line changes to the broken statement only if F8 jumps there.
  await page.keyboard.press('Control+End');
  await page.locator('[role=tabpanel]:not([inert]) .cm-lint-marker').waitFor();
  await page.keyboard.press('F8');
  await expect
    .poll(() => page.locator('[role=tabpanel]:not([inert]) .cm-activeLine').innerText())
    .toBe('let c = ;');
});
