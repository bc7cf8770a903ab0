/*
 * Presses real keys to check which part of the window takes them: the document, a picker, the
 * response panel or the terminal. One application serves the whole file, so a test begins with the
 * text, focus and panels that the one before it left. That is why the tests open or click the
 * document first, and compare with a state they have just read rather than with a fixed one.
 */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { Application } from './harness';

let application: Application;
beforeAll(async () => {
  application = await Application.start({
    files: { 'a.pelm': 'First\n\n```text\ncode\n```\n' },
    settings: { terminal: { default_shell: '/bin/sh' } },
  });
});
afterAll(() => application.close());

/**
 * Presses one key after another, as the order decides where the focus ends up.
 */
const keys = async (...all: string[]) => {
  for (const key of all) await application.page.keyboard.press(key);
};

test("the pickers open from a block's code, and take what is typed", async () => {
  const { page } = application;
  const text = await application.open('a.pelm');
  await text.locator('.cm-content').click();
  for (const key of ['e', 'b', 'd']) {
    await keys(`Control+Alt+${key}`);
    // Types without waiting for the picker, so letters that come before its field has the focus
    // would land in the code. The last expectation of the test looks for them there.
    await page.keyboard.type('zz');
    const field = page.getByRole('dialog').locator('input:focus');
    await expect.poll(() => field.inputValue()).toBe('zz');
    // The shortcut that opened the picker also closes it, and the focus has to return to the code.
    await keys(`Control+Alt+${key}`);
    await text.locator('.cm-content:focus').waitFor();
  }
  expect(await text.innerText()).not.toContain('zz');
});

test("Tab leads through a block's buttons out of the document, and F6 to the responses and back", async () => {
  const { page } = application;
  const text = await application.open('a.pelm');
  const before = await text.innerText();
  await text.locator('.cm-content').click();
  await keys('Escape', 'Tab');
  await text.locator('.pelmor-block-header :focus').waitFor();
  // Ends once the focus has left the document. The limit turns a focus that never gets out into a
  // failure instead of an endless loop: at most nine presses of Tab are made.
  for (let stops = 0; await text.locator(':focus').count(); stops++) {
    expect(stops).toBeLessThan(9);
    await keys('Tab');
  }
  for (const way of [
    ['Escape', 'Tab', 'Shift+Tab'],
    ['ArrowUp', 'Tab'],
  ]) {
    await text.locator('.cm-content').click();
    await keys(...way);
    // Null means that the focused element isn't within a document.
    expect(await text.evaluate('document.activeElement.closest(".pelmor-document")')).toBeNull();
  }
  // A Tab that was taken as typing would have changed the text.
  expect(await text.innerText()).toBe(before);

  await text.locator('.cm-content').click();
  await keys('F6');
  await page.locator('[data-response-panel]:focus').waitFor();
  await keys('F6');
  await text.locator('.cm-content:focus').waitFor();
});

test('Ctrl+Y redoes in a document, and leaves the response panel alone', async () => {
  const text = await application.open('a.pelm');
  await text.getByText('First').click();
  await keys('End', '!', 'Control+z');
  const panel = application.page.getByRole('complementary', { name: 'Response panel' });
  // An earlier test may have shown or hidden the panel, so only a change counts.
  const wasShown = await panel.isVisible();
  await keys('Control+y');
  await text.getByText('First!').waitFor();
  expect(await panel.isVisible()).toBe(wasShown);
  await keys('Control+s');
  await expect.poll(() => readFile(join(application.project ?? '', 'a.pelm'), 'utf8')).toContain('First!');
});

test('Ctrl+J shows the terminal also below moved responses, and Ctrl+S, O and N are the shell’s', async () => {
  const { page } = application;
  await keys('Control+j');
  const field = page.locator('.xterm textarea:focus');
  // The field that xterm reads the keyboard from isn't meant to be seen, so it is enough that it
  // exists.
  await field.waitFor({ state: 'attached' });
  // In raw mode, the terminal passes control characters on instead of acting on them, and head
  // ends after three bytes, which od prints in hexadecimal: Control+S is 13, Control+O is 0f and
  // Control+N is 0e.
  await page.keyboard.type('stty raw -echo; echo ready; head -c3 | od -An -tx1; stty sane\n');
  const screen = page.locator('.xterm-rows');
  // The keys may only follow once raw mode is on. The pattern wants the word at the start of a
  // line, as the typed command contains it too.
  await expect.poll(() => screen.innerText()).toMatch(/^\s*ready/m);
  await keys('Control+s', 'Control+o', 'Control+n');
  await expect.poll(() => screen.innerText()).toContain('13 0f 0e');

  await keys('Control+j');
  await page.evaluate("localStorage.setItem('pelmor:response-panel-position', 'bottom')");
  // The wait for the load begins before the reload, or the event could be missed. With void, the
  // evaluation doesn't wait for an answer from a page that is going away.
  await Promise.all([page.waitForEvent('load'), page.evaluate('void bridge.menuReload()')]);
  await page.getByRole('button', { name: 'Toggle response panel' }).click();
  await page.getByRole('button', { name: 'Toggle terminal', pressed: false }).waitFor();
  await keys('Control+j');
  await field.waitFor({ state: 'attached' });
});
