import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterEach, expect, test } from 'vitest';
import { Application } from './harness';

let application: Application;
afterEach(() => application.close());

test('replaces over the project by keyboard, keeps what is typed and names what it left', async () => {
  application = await Application.start({
    files: { 'a.txt': 'one\nold two\n', 'docs/b.txt': 'old\r\nold\r\n' },
  });
  const { page } = application;
  const at = (name: string) => join(application.project ?? '', name);
  await writeFile(at('latin.txt'), Buffer.from('old caf\xe9', 'latin1'));
  const editor = await application.open('a.txt');
  await editor.focus();
  await page.keyboard.type('typed ');

  await page.keyboard.press('Control+Shift+H');
  const view = page.getByRole('search', { name: 'Find in files' });
  await expect.poll(() => view.locator(':focus').getAttribute('aria-label')).toBe('Find');
  await page.keyboard.type('old');
  await view.getByText('4 matches in 3 files').waitFor();
  await view.getByRole('textbox', { name: 'Replace' }).fill('new');
  await page.keyboard.press('Control+Enter');
  await page.getByText("latin.txt isn't UTF-8 text").waitFor();
  await view.getByText('1 match in 1 file').waitFor();
  expect(await readFile(at('a.txt'), 'utf8')).toBe('typed one\nnew two\n');
  expect(await readFile(at('docs/b.txt'), 'utf8')).toBe('new\r\nnew\r\n');
  await expect.poll(() => editor.innerText()).toContain('new two');

  await view.getByRole('textbox', { name: 'Find' }).fill('new');
  await view.getByText('3 matches in 2 files').waitFor();
  await view.getByRole('button', { name: '2 new', exact: true }).click();
  await page.getByRole('tab', { name: 'b.txt', selected: true }).waitFor();
  await expect
    .poll(() => page.locator('[role=tabpanel]:not([inert]) .cm-activeLineGutter').allInnerTexts())
    .toContain('2');
});

test('a result stays the current match when a linked block above it has been read', async () => {
  const block = (yaml: string) => `\`\`\`pelm\n---\n${yaml}\n---\n\`\`\`\n\n`;
  application = await Application.start({
    files: {
      'source.pelm': block('type: heading\nattrs: { uid: h, level: 2 }\ncontent: word'),
      'main.pelm': `${block('type: linkedBlock\nattrs: { uid: l, originalFile: source.pelm, blockUid: h }')}One word\n\nTwo word\n\nThree word\n`,
    },
  });
  const { page } = application;
  await application.hold({ 'pelmor-wrapper:getBlockContent': 1500 });
  await page.keyboard.press('Control+Shift+F');
  const view = page.getByRole('search', { name: 'Find in files' });
  await view.getByRole('textbox', { name: 'Find' }).fill('word');
  await view.getByRole('button', { name: 'Two word' }).click();
  const current = page.locator('p:has(.find-current-match)');
  await expect.poll(() => current.allInnerTexts()).toEqual(['Two word']);
  await page.locator('[data-type="linkedBlock"]').getByText('word').waitFor();
  await page.getByText('3 of 4').waitFor();
  expect(await current.allInnerTexts()).toEqual(['Two word']);
});
