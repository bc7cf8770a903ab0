import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { ExtensionRecord } from '@pelmor/contract';
import type { Locator, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { Application } from './harness';
import { separator, table, testPlugin } from './testPlugin';

let application: Application;
let page: Page;
let text: Locator;
beforeAll(async () => {
  application = await Application.start({
    settings: { editor: { block_overview: true } },
    plugins: testPlugin,
    files: {
      'slash.pelm': '',
      'menu.pelm': '',
      'code.pelm': '',
      'fence.pelm': '```js\na\n```\n',
      'cells.pelm': '',
      'rows.pelm': table('headers-table', '{ row: [a, b] }, { row: [c, d] }'),
      'capture.pelm': table('runtime-variables', '{ row: [id, ""] }'),
      'sections.pelm': `Top\n\n${separator('One')}${separator('Two')}- item\n`,
    },
  });
  page = application.page;
});
afterAll(() => application.close());

async function open(name: string): Promise<void> {
  text = await application.open(name);
  await text.focus();
}
async function press(...keys: string[]): Promise<void> {
  for (const key of keys) await page.keyboard.press(key);
}
async function type(letters: string): Promise<void> {
  for (const letter of letters) await (letter === '\t' ? press('Tab') : page.keyboard.type(letter));
}
const options = () => page.getByRole('option');
const evaluate = (expression: string) =>
  text.evaluate(
    (dom, code) => new Function('editor', `return ${code}`)(Reflect.get(dom, 'editor')),
    expression,
  );
const blockTypes = () => evaluate('editor.state.doc.children.map((node) => node.type.name).join(" ")');
const cells = () => text.locator('td:not([role])').allTextContents();

/** Else `pelmor run` refuses their documents, and a disabled plugin's blocks lose their place. */
test('the manifests name all blocks that our plugins make', async () => {
  await open('slash.pelm');
  const made = await text.evaluate((dom) => {
    const { nodes } = Reflect.get(dom, 'editor').schema;
    return Object.keys(nodes).filter((name) => nodes[name].spec.singleton !== undefined);
  });
  const plugins: ExtensionRecord[] = await page.evaluate('bridge.extensions.getAll()');
  const named = plugins.flatMap(({ capabilities }) => capabilities?.blocks?.owns ?? []);
  expect(made.length).toBeGreaterThan(20);
  expect(made.filter((name) => !named.includes(name))).toEqual([]);
});

test('the slash menu builds a document by keyboard alone', async () => {
  await open('slash.pelm');
  await type('/h2\nTitle\n/ul\titem\n\n/new-request\n/table\na\tb\nc');
  expect(await blockTypes()).toBe('request-separator heading bulletList request-separator table');
  expect(await cells()).toEqual(['a', 'b', 'c', '']);
  await press('ArrowDown');
  await type('/code\n');
  await text.locator('.cm-focused').waitFor();
  await expect.poll(() => page.locator('.section-indicator-overlay:visible').count()).toBe(2);
});

test('a document that is shown again goes on where it was typed into, in code too', async () => {
  await open('code.pelm');
  await type('/code\nab');
  await open('menu.pelm');
  await page.getByRole('tab', { name: 'code.pelm' }).click();
  await page.locator('[role=tabpanel][aria-label="code.pelm"] .cm-focused').waitFor();
  await type('c');
  await open('code.pelm');
  await expect.poll(() => evaluate('editor.state.doc.firstChild.attrs.body')).toBe('abc');
});

test('the cursor stays in code when there is nothing to undo or redo', async () => {
  await open('fence.pelm');
  await text.locator('.block-code').click();
  await text.locator('.cm-focused').waitFor();
  await press('Control+z', 'Control+y', 'End');
  await type('b');
  await expect.poll(() => evaluate('editor.state.doc.firstChild.attrs.body')).toBe('ab');
});

test('the slash menu wraps round, dims what the section has, and gives way', async () => {
  await open('menu.pelm');
  await text.locator('[data-placeholder^="Write something"]').waitFor();
  await type('/heading');
  await press('ArrowUp');
  expect(await page.getByRole('option', { selected: true }).textContent()).toBe('Heading 3/h3');
  await press('Escape');
  expect(await options().count()).toBe(0);
  await type(' ');
  expect(await options().count()).toBe(3);
  await type(' ');
  expect(await options().count()).toBe(0);

  // "Runtime Variables" is found too, and stands first.
  await type('\n/variables\n');
  expect(await blockTypes()).toBe('paragraph headers-table');
  await press('ArrowDown');
  await type('/variables');
  expect(await options().last().getAttribute('aria-disabled')).toBe('true');
  await application.open('cells.pelm');
  await expect.poll(() => options().count()).toBe(0);
});

test('cells suggest what a plugin has registered for their column', async () => {
  await open('cells.pelm');
  await type('/variables\nc');
  await press('Escape');
  await type('o');
  expect(await options().count()).toBe(0);
  await press('Backspace', 'Backspace');
  await type('con');
  expect(await options().allTextContents()).toEqual(['Connection', 'Content-Type']);
  await press('ArrowDown', 'Tab', 'Tab', 'Control+Space', 'Enter', 'Enter');
  // "Content-Type" holds these words, too, but doesn't begin with them.
  await type('type\t');
  expect((await cells()).slice(2)).toEqual(['type', '']);
  await press('Shift+Tab');
  await type('accept\t');
  expect(await cells()).toEqual(['Content-Type', 'for Content-Type', 'accept', '']);
  await type('{{$req.par');
  expect(await options().count()).toBe(3);
  await press('Enter');
  expect((await cells()).at(-1)).toMatch(/^\{\{\$req\.bodyParams/);
  expect(await options().count()).toBe(0);
});

test('rows are switched, saved and deleted', async () => {
  await open('rows.pelm');
  await text.getByText('d', { exact: true }).click();
  await press('Control+/');
  await text.locator('[data-row-required]').first().press('Space');
  await press('Control+s');
  await expect
    .poll(() => readFile(join(application.project ?? '', 'rows.pelm'), 'utf8'), { timeout: 10_000 })
    .toMatch(/omitIfUnresolved: true.*disabled: true/s);
  await text.locator('[data-row-toggle]').last().click();
  expect(await text.locator('tr[data-disabled]').count()).toBe(0);

  await text.getByText('c', { exact: true }).click();
  await press('Tab', 'Backspace', 'Backspace');
  expect(await cells()).toEqual(['a', 'b', 'c', '']);
  await press('Shift+Tab', 'Backspace', 'Backspace');
  expect(await cells()).toEqual(['a', 'b']);
  await evaluate('editor.commands.setCellSelection({ anchorCell: 3, headCell: 8 })');
  await press('Backspace');
  expect(await blockTypes()).toBe('paragraph');
});

test('a block of captures gets a third column, and has its help', async () => {
  await open('capture.pelm');
  await text.getByRole('button', { name: '+ Description' }).click();
  await type('why');
  expect(await cells()).toEqual(['id', '', 'why']);
  expect(await text.locator('th').allTextContents()).toEqual(['Enabled', 'Key', 'Value', 'Description']);
  const help = page.getByText('Capture Expressions', { exact: true });
  await text.getByRole('button', { name: 'Help' }).click();
  await help.waitFor();
  await press('Escape');

  // The pointer stays where it was when a key shows another tab.
  await page.mouse.move(0, 0);
  await text.getByRole('button', { name: 'Help' }).hover();
  await help.waitFor();
  await press('Control+n');
  await help.waitFor({ state: 'hidden' });
  await press('Control+w');
});

test('sections are renamed in place, and the outline follows and leads to them', async () => {
  await open('sections.pelm');
  const titles = () => text.locator('.section-title').allTextContents();
  await page.getByRole('button', { name: 'Block Overview' }).click();
  const outline = page.getByRole('navigation', { name: 'Outline' });
  const listed = () => outline.getByRole('button').allTextContents();
  await expect.poll(listed).toEqual(['Request 1', 'Paragraph', 'Two', 'Listitem']);

  await text.getByText('Two').dblclick();
  await type('Dropped');
  await press('Escape');
  await text.getByText('Top').click();
  await press('ArrowRight', 'F2');
  await type('  \n');
  await text.getByText('Request 1').dblclick();
  await type('Login\n');
  // What is typed next goes below the title.
  expect(await evaluate('editor.state.selection.node?.attrs.label')).toBe('Login');
  expect(await titles()).toEqual(['Login', 'New Request', 'Two']);
  await expect.poll(listed).toEqual(['Login', 'Paragraph', 'Two', 'Listitem']);
  await outline.getByRole('button', { name: 'Two' }).click();
  expect(await evaluate('editor.state.selection.$from.parent.textContent')).toBe('item');

  // The colours, all 0 in the file, were chosen anew on loading and after the insert: neither leaves a change.
  await press('Control+z', 'Control+z');
  expect(await titles()).toEqual(['Request 1', 'One', 'Two']);

  // A name that is still being typed is saved, and asked about.
  const path = join(application.project ?? '', 'sections.pelm');
  await text.getByText('Two').dblclick();
  await type('Saved');
  await press('Control+s');
  await expect.poll(() => readFile(path, 'utf8')).toContain('label: Saved');
  await page.addStyleTag({ content: '.pelmor-scroller { max-height: 100px }' });
  const scrolled = () => text.evaluate((dom) => dom.closest('.pelmor-scroller')?.scrollTop);
  await text.getByText('item').click();
  const before = await scrolled();
  await press('F2', 'Enter');
  expect(await scrolled()).toBe(before);
  await press('F2');
  await type('Closed');
  await press('Control+w');
  await application.answer('Save');
  await expect.poll(() => readFile(path, 'utf8')).toContain('label: Closed');
  await page.getByRole('tab', { name: 'sections.pelm' }).waitFor({ state: 'detached' });
});
