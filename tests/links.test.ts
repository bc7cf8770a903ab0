/*
 * Tries out links between documents in a running editor: single linked blocks, whole linked
 * documents, and the handle and menu of a block. Each test starts an application with its own
 * small files, whose text the helpers put together. What the editor shows is compared with the
 * files where a link depends on both, and the first test also changes the source behind the
 * editor's back. Much of the rest is about selection and focus, which decide where typed text ends
 * up next to content that can be read but belongs to another file.
 */
import { readFile, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Locator } from 'playwright-core';
import { afterEach, expect, test } from 'vitest';
import { Application } from './harness';

let application: Application;
afterEach(() => application.close());
/**
 * Looks at application when it is called, so it fits the project of the test that is running.
 */
const at = (name: string) => join(application.project ?? '', name);
/**
 * The blank line at the end keeps blocks apart when several are joined or repeated.
 */
const block = (yaml: string) => `\`\`\`pelm\n---\n${yaml}\n---\n\`\`\`\n\n`;
/**
 * The uid is the same for each heading, so both users.pelm files contain a block h. A link that
 * was resolved to the wrong folder would still find a block, and the test would see Wrong instead
 * of Shared.
 */
const heading = (text: string) => block(`type: heading\nattrs: { uid: h, level: 2 }\ncontent: ${text}`);
const imports = (file: string) => block(`type: linkedFile\nattrs: { uid: f, originalFile: ${file} }`);
/**
 * Takes only paragraphs directly in the document, not those shown within a link.
 */
const textsOf = (editor: Locator) => editor.locator(':scope > p').allInnerTexts();

test('links a block of the chosen document by keyboard, follows its source, and unlinks it', async () => {
  const files = {
    'a/users.pelm': heading('Wrong'),
    'b/users.pelm': heading('Shared'),
    'main.pelm': '',
    'logo.txt': '',
  };
  application = await Application.start({ files });
  const { page } = application;
  const editor = await application.open('main.pelm');
  await editor.focus();
  // Enter comes before the list of what was typed.
  await page.keyboard.type('me@users.example @logo\n');
  await editor.getByRole('button', { name: '@logo.txt' }).waitFor();
  // Two folders have a users.pelm, so the folder is typed as well. The arrow to the right then
  // leads to the blocks of that document.
  await page.keyboard.type('\n@b/users');
  await page.keyboard.press('ArrowRight');
  await page.getByRole('option', { name: 'Heading' }).waitFor();
  for (const key of ['ArrowUp', 'Enter']) await page.keyboard.press(key);
  const card = editor.locator('[data-type="linkedBlock"]');
  await card.getByText('Shared').waitFor();
  await page.keyboard.press('Control+s');
  await expect.poll(() => readFile(at('main.pelm'), 'utf8')).toContain('linkedBlock');
  expect(await readFile(at('main.pelm'), 'utf8')).not.toContain('EMPTY_LINE');

  await writeFile(at('b/users.pelm'), heading('Changed outside'));
  await card.getByText('Changed outside').waitFor();
  // Both links lose their targets at once, and each has to say so in its own way.
  await Promise.all([rm(at('b/users.pelm')), rm(at('logo.txt'))]);
  await card.getByText('Missing or outdated block').waitFor();
  await editor.locator('[aria-description="File not found: logo.txt"]').waitFor();
  // The source is back before the block is unlinked, so the local copy must have its present text
  // and not the last one shown before it was missing.
  await writeFile(at('b/users.pelm'), heading('Back'));
  await card.getByRole('button', { name: 'Unlink to edit locally' }).click();
  // As a direct child of the document, the heading is now a block of its own and no longer part of
  // a link.
  await editor.locator(':scope > h2', { hasText: 'Back' }).waitFor();
});

test('documents that import each other open, and typing goes below a link that is selected or clicked into', async () => {
  application = await Application.start({
    files: {
      'a.pelm': imports('/b.pelm'),
      'b.pelm': imports('a.pelm'),
      'c.pelm': imports('long.pelm'),
      'long.pelm': heading('Long').repeat(1500),
      'd.pelm': `Own words\n\n${imports('e.pelm')}\nLast words\n`,
      'e.pelm': `Shared words\n\n${block('type: codeBlock\nattrs: { uid: c, body: shared code }')}`,
      'f.pelm': imports('g.pelm'),
      'g.pelm': heading('Long').repeat(60),
    },
  });
  // Many such links would freeze the window.
  const toLong = await application.open('c.pelm');
  // With 1500 headings, the linked document is offered behind a button instead of being shown at
  // once.
  await toLong.getByRole('button', { name: 'Expand' }).waitFor();
  const editor = await application.open('a.pelm');
  await editor.getByText('It imports itself.').waitFor();
  // Its only block is selected.
  await editor.focus();
  await application.page.keyboard.type('typed');
  // The link is still counted after typing, as text typed over a selected block would otherwise
  // replace it.
  expect([await textsOf(editor), await editor.locator(':scope > [data-type="linkedFile"]').count()]).toEqual([
    ['typed'],
    1,
  ]);

  // Returns only when the document itself has the focus, so that keys pressed next go to it.
  const open = async (name: string) => {
    const editor = await application.open(name);
    await editor.and(application.page.locator(':focus')).waitFor();
    return editor;
  };
  const linking = await open('d.pelm');
  await linking.getByText('Own words').click();
  // The editor puts its own selection back within 20 ms of a focus.
  await linking.getByText('Shared words').dblclick({ delay: 50 });
  // Another window takes the focus, and gives it back.
  for (const type of ['blur', 'focus']) await linking.dispatchEvent(type);
  // Takes one letter off the double-clicked word, so words becomes word. This works only if the
  // selection in the linked text has survived the loss of the focus.
  await application.page.keyboard.press('Shift+ArrowLeft');
  expect(await application.page.evaluate('getSelection().toString()')).toBe('word');
  await application.page.keyboard.type('typed');
  expect(await textsOf(linking)).toEqual(['Own words', 'typed', 'Last words']);
  await linking.getByText('shared code').click();
  await application.page.keyboard.type('more');
  // The new text again goes directly below the link, and so above what was typed there before.
  expect(await textsOf(linking)).toEqual(['Own words', 'more', 'typed', 'Last words']);

  // The cursor waits below what is read.
  const reading = await open('f.pelm');
  await reading.getByText('Long').first().click();
  // Whoever comes back from another window goes on reading.
  await reading.blur();
  await reading.focus();
  // Waits until the selection is back in the editor, as the arrow key would otherwise come too
  // early.
  await expect.poll(() => application.page.evaluate('getSelection().anchorNode.role')).toBe('textbox');
  const place = () => reading.evaluate((text) => text.closest('.pelmor-scroller')?.scrollTop);
  await application.page.keyboard.press('ArrowDown');
  // The arrow scrolls what is being read. If it moved the cursor instead, the view would jump to
  // the end of the link, where the cursor is.
  await expect.poll(place).toBe(40);
  await application.page.keyboard.press('End');
  await expect.poll(place).toBeGreaterThan(1000);
  await application.page.keyboard.press('Home');
  await expect.poll(place).toBe(0);

  // Beside its beginning, the cursor is above it, and not far below.
  const link = await reading.locator('[data-type="linkedFile"]').boundingBox();
  // This is 20 pixels to the left of the link and 20 below its upper edge, so the click misses the
  // link but is level with its beginning.
  await application.page.mouse.click((link?.x ?? 0) - 20, (link?.y ?? 0) + 20);
  await application.page.keyboard.type('above');
  expect(await reading.locator(':scope > *').first().innerText()).toBe('above');
});

test('the handle drags a block, and its menu cuts only what reached the clipboard', async () => {
  application = await Application.start({ files: { 'a.pelm': 'one\n\ntwo\n\nthree\n' } });
  const { page } = application;
  const editor = await application.open('a.pelm');
  await editor.getByText('one').click();
  await page.keyboard.press('Control+.');
  await page.getByRole('menuitem', { name: 'Link Block' }).click();
  // Without its id in the file, the link would find nothing.
  await expect.poll(() => readFile(at('a.pelm'), 'utf8')).toContain('uid:');

  await editor.getByText('one').hover();
  await page.getByRole('button', { name: 'Block menu' }).hover();
  await page.mouse.down();
  const { x = 0, y = 0 } = (await editor.getByText('three').boundingBox()) ?? {};
  // Two pixels below the upper edge of the last block, the dragged one lands before it. The move
  // is made in steps, so that the page sees a drag and not a single jump.
  await page.mouse.move(x, y + 2, { steps: 4 });
  await page.mouse.up();
  await expect.poll(() => textsOf(editor)).toEqual(['two', 'one', 'three']);

  // Waits until an item of the menu has the focus, since Control+X would otherwise go to the text.
  const cut = async () => {
    await page.keyboard.press('Control+.');
    await page.locator('[role=menuitem]:focus').waitFor();
    await page.keyboard.press('Control+x');
  };
  await cut();
  await expect.poll(() => textsOf(editor)).toEqual(['two', 'three']);
  // Makes the next copy fail. The void keeps the function from becoming the result of the
  // evaluation.
  await page.evaluate('void (navigator.clipboard.writeText = () => Promise.reject(new Error("Refused")))');
  await cut();
  await page.getByText('Nothing was copied').waitFor();
  expect(await textsOf(editor)).toEqual(['two', 'three']);
});
