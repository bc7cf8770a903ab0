import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { DocumentDriver } from './DocumentDriver';
import { Application } from './harness';

const fence = (language: string, body: string) => `\`\`\`${language}\n${body}\n\`\`\``;
const block = (type: string, attrs: string) => fence('pelm', `---\ntype: ${type}\nattrs: { ${attrs} }\n---`);
const filler = Array.from({ length: 150 }, (_, index) => `Line ${index}`).join('\n\n');

const sample = `
    import { createElement, useState } from 'react';
    export default (context) => ({ onload() {
      const { CodeEditor } = context.ui.components;
      const validate = (text) => text.includes('bad') ? [1, 99].map((line) => ({ line, column: 1, message: 'Bad' })) : [];
      const Body = (block) => {
        const [draft, setDraft] = useState('');
        const onChange = (text) => setDraft(text.includes('!') ? '' : text);
        return [
          { tiptapProps: block, lang: 'javascript', validateFn: validate },
          { value: block.node.attrs.body, lang: 'xml', readOnly: true },
          { value: draft, lang: 'text', onChange },
        ].map((properties, key) => createElement(CodeEditor, { ...properties, key }));
      };
      context.registerVariableHighlighter({ prefix: 'vault', color: '#10b981', label: 'Vault' });
      context.registerPelmorExtension(window.tiptap.core.Node.create({
        name: 'sample', group: 'block', atom: true, renderHTML: () => ['div'],
        addAttributes: () => ({ body: { default: '' } }),
        addNodeView: () => context.ui.blockView({ Body, bodyHeight: 96 }),
      }));
    } });`;

let application: Application;
let page: Page;
beforeAll(async () => {
  application = await Application.start({
    plugins: { sample },
    files: {
      'plugin.pelm': `${block('sample', 'body: "far {{vault.key}}"')}\n\n${filler}`,
      '.pelmor/env-public.yaml':
        'local: { variables: { apiUrl: "http://one" } }\nother: { variables: { x: y } }',
      'code.pelm': `Top\n\n${fence('text', 'one')}\n\n${fence('python', 'two')}`,
      'new.pelm': '',
      'typed.pelm': '',
      'undo.pelm': `A pier\n\n${fence('javascript', 'pier')}\n\nEnd`,
      'far.pelm': `A pier\n\n${filler}\n\n${fence('text', 'one')}`,
      'script.pelm': fence('javascript', 'send()'),
      'variables.pelm': `See {{apiUrl}}\n\n${fence('json', '{"a": {{apiUrl}}, "b": "{{$res.id}}"}')}`,
      'find.pelm': `A **cat** and cats\n\n${filler}\n\n${fence('text', 'far cat\ncat')}\n\n[cat](http://c)\n\n${filler}`,
      'links.pelm': `${block('linkedFile', 'originalFile: source.pelm')}\n\nowl\n\n${filler}`,
      'source.pelm': `An owl\n\n${block('codeBlock', 'uid: c, body: owl')}\n\n${block('linkedBlock', 'originalFile: source.pelm, blockUid: c')}`,
    },
  });
  page = application.page;
});
afterAll(() => application.close());

const pathOf = (name: string) => join(application.project ?? '', name);
const status = (text: string) => page.getByRole('status').getByText(text, { exact: true }).waitFor();
async function press(...keys: string[]): Promise<void> {
  for (const key of keys) await page.keyboard.press(key);
}
async function expectCurrentMatchIn(selector: string): Promise<void> {
  const isInWindow = `(({ top } = {}) => top > 0 && top < innerHeight)(
    document.querySelector('${selector} .find-current-match')?.getBoundingClientRect())`;
  await expect.poll(() => page.evaluate(isInWindow), { timeout: 10_000 }).toBe(true);
}
async function expectSaved(name: string, pattern: RegExp): Promise<void> {
  await press('Control+s');
  await expect.poll(() => readFile(pathOf(name), 'utf8'), { timeout: 10_000 }).toMatch(pattern);
}

test('the arrow keys lead through code, and code follows undo and a reload', async () => {
  const text = await application.open('code.pelm');
  const first = text.locator('.cm-content').first();
  await first.click();
  await press('End', '1', 'ArrowDown', '2', 'ArrowDown', '3');
  await expectSaved('code.pelm', /one1.*2two.*content: "?3/s);

  await press('Control+z', 'Control+z', 'Control+z', 'Control+z');
  await expect.poll(() => first.textContent()).toBe('one');
  await first.click();
  await press('End', '!');
  await expectSaved('code.pelm', /body: one!/);

  await writeFile(
    pathOf('code.pelm'),
    (await readFile(pathOf('code.pelm'), 'utf8')).replace('one!', 'outside'),
  );
  await expect.poll(() => first.textContent(), { timeout: 10_000 }).toBe('outside');
  await first.click();
  await press('End', '?');
  await expectSaved('code.pelm', /body: outside\?/);
});

test('each undo in code takes back the last change to the document, whole, and redo brings it back', async () => {
  const document = await DocumentDriver.open(application, 'undo.pelm');
  const code = document.text.locator('.cm-content');
  const steps = ['A pier, pier, End'];
  const read = () =>
    document.evaluate('doc.children.map((node) => node.attrs.body ?? node.textContent).join(", ")');

  await code.click();
  await press('End', '1');
  steps.push('A pier, pier1, End');
  await press('Control+h');
  await page.getByRole('textbox', { name: 'Find' }).fill('pier');
  await page.getByRole('textbox', { name: 'Replace' }).fill('quay');
  await press('Control+Enter', 'Escape');
  steps.push('A quay, quay1, End');
  await document.text.getByText('End').click();
  await press('End', '2');
  steps.push('A quay, quay1, End2');
  await code.click();
  await press('End', '3');
  steps.push('A quay, quay13, End2');

  expect(await read()).toBe(steps.at(-1));
  const walk = async (key: string) => {
    const seen = [];
    for (const _ of steps) {
      await press(key);
      seen.push(await read());
    }
    return seen;
  };
  expect(await walk('Control+z')).toEqual([...steps.slice(0, -1).reverse(), steps[0]]);
  expect(await walk('Control+Shift+z')).toEqual([...steps.slice(1), steps.at(-1)]);
  await press('4');
  expect(await read()).toBe('A quay, quay134, End2');

  // A step that changes nothing, with more code below.
  await press('Home', 'x', 'Backspace', 'Control+z', 'Control+Shift+z', 'Control+z', '5');
  expect(await read()).toBe('A quay, 5quay134, End2');

  await press('Home', 'Enter', 'ArrowUp', 'a', 'Enter', 'b', 'Control+z', '6');
  expect(await read()).toBe('A quay, a6\n5quay134, End2');
});

test('undo in code shows what it takes back elsewhere', async () => {
  const { text } = await DocumentDriver.open(application, 'far.pelm');
  await press('Control+h');
  await page.getByRole('textbox', { name: 'Find' }).fill('pier');
  await page.getByRole('textbox', { name: 'Replace' }).fill('quay');
  await text.locator('.block-code').click();
  await page.getByRole('textbox', { name: 'Replace' }).press('Control+Enter');
  await press('Escape');
  await text.locator('.block-code').click();
  await press('Control+z');
  const height = () => text.getByText('A pier').evaluate((line) => line.getBoundingClientRect().top);
  await expect.poll(height).toBeGreaterThan(0);
  await press('End', '1');
  await text.getByText('A pier1').waitFor();
});

test('only JSON is formatted when it is pasted into a script, and not in a string', async () => {
  const document = await DocumentDriver.open(application, 'script.pelm');
  const code = document.text.locator('.cm-content');
  await code.click();
  for (const [before = '', pasted = '', expected] of [
    ['', '{"a":{{b}}}', '{\n  "a": {{b}}\n}'],
    ['', "{ path: '/users/{id}' }", "{ path: '/users/{id}' }"],
    ['', '[/[{]/, `{ ,}`]', '[/[{]/, `{ ,}`]'],
    ["'", '{"a":1}', `'{"a":1}'`],
  ]) {
    await press('Control+a', 'Delete');
    await page.keyboard.type(before);
    await document.paste(pasted);
    await expect.poll(() => document.evaluate('doc.firstChild.attrs.body')).toBe(expected);
  }
});

test('a new JSON block takes the next letter between its braces, and Escape selects it', async () => {
  const text = await application.open('new.pelm');
  await text.click();
  await page.keyboard.type('```json "a": 1');
  await press('Control+Enter', 'Control+/');
  await expectSaved('new.pelm', /\{\n +\/\/ "a": 1\n +\}/);
  await press('Escape', 'Backspace');
  await text.locator('.block-code').waitFor({ state: 'detached' });
});

test('code stands as it was typed, whatever the editor adds or offers', async () => {
  const text = await application.open('typed.pelm');
  await text.click();
  for (const [language, code = ''] of [
    ['json', '{\n"a": [\n{ "b": 1 }\n]\n}\n'],
    ['json', '{\n"a": [{\n"b": 1\n}]\n}\n'],
    ['json', '{\n"a": [{\n"b": { "c": 1 }}]}\n'],
    ['javascript', 'test("ok", () => {\nf([1]);\n});\n'],
    ['xml', '<a>\n<b>c</b>\n</a>\n'],
    ['python', "'''Doc'''\nf('')\n"],
  ]) {
    await page.keyboard.type(`\`\`\`${language} ${code}`);
    const lines = text.locator('.cm-line');
    const shown = async () => (await lines.allTextContents()).join('').replace(/\s/g, '');
    await expect.poll(shown).toBe(code.replace(/\s/g, ''));
    await press('Escape', 'Backspace');
  }

  // Enter takes a word only when the user has selected it.
  await page.keyboard.type('```python a');
  const list = page.locator('.cm-tooltip-autocomplete');
  await expect.poll(() => press('Control+Space').then(() => list.count())).toBe(1);
  expect(await list.locator('[aria-selected]').count()).toBe(0);
});

test('prose and code show the same variables, with a card, and Tab completes a name', async () => {
  const text = await application.open('variables.pelm');
  const marks = (look: string) => text.locator(`.variable-highlight-${look}`).allTextContents();
  await expect.poll(() => marks('invalid')).toEqual(['{{apiUrl}}', '{{apiUrl}}']);
  await page.evaluate("bridge.env.setActive('local')");
  await writeFile(pathOf('.pelmor/env-public.yaml'), 'local: { variables: { apiUrl: "http://two" } }');
  await expect.poll(() => marks('valid'), { timeout: 10_000 }).toEqual(['{{apiUrl}}', '{{apiUrl}}']);
  expect(await marks('faker')).toEqual(['{{$res.id}}']);

  await text.locator('.cm-content [data-var-value="http://two"]').hover();
  await page.getByRole('tooltip').getByText('http://two').hover();
  await page.getByRole('button', { name: 'Copy value' }).click();
  await page.locator('[role="tooltip"] .lucide-check').waitFor();

  await page.evaluate("addEventListener('variable-click', ({ detail }) => { window.clicked = detail; })");
  await text.locator('p [data-variable]').click({ modifiers: ['ControlOrMeta'] });
  expect(await page.evaluate('window.clicked')).toEqual({
    variableName: 'apiUrl',
    variableType: 'env',
    hasValue: true,
  });

  await page.getByRole('tabpanel', { name: 'Environments' }).waitFor();
  await page.getByRole('tab', { name: 'variables.pelm' }).click();
  await text.getByText('See').click();
  await press('End');
  await page.keyboard.type(' {{API');
  expect(await text.locator('[data-inline-ghost]').textContent()).toBe('Url');
  await press('Tab', '.');
  expect(await text.locator('p').first().textContent()).toBe('See {{apiUrl}} {{apiUrl}}.');
});

test('Find reaches code that has no editor yet, and Replace follows edits and keeps marks', async () => {
  const text = await application.open('find.pelm');
  await text.getByText('A cat').click();
  expect(await text.locator('.cm-editor').count()).toBe(0);
  await press('Control+h');
  await page.keyboard.type('cat');
  await status('1 of 5');
  await press('Alt+w');
  await status('1 of 4');
  await press('Enter');
  await expectCurrentMatchIn('.cm-line');

  await text.locator('.cm-content').click();
  await press('Control+Home');
  await page.keyboard.type('very ');
  await page.getByRole('textbox', { name: 'Replace' }).fill('cat dog');
  await press('Enter');
  await status('3 of 4');
  expect(await text.locator('.cm-line').allTextContents()).toEqual(['very far cat dog', 'cat']);

  await page.getByRole('textbox', { name: 'Replace' }).fill('fox');
  await press('Control+Enter');
  await status('No results');
  expect(await text.locator('strong, a, .cm-line').allTextContents()).toEqual([
    'fox',
    'very far fox dog',
    'fox',
    'fox',
  ]);
});

test('Find counts the matches of previews that are not drawn yet, and steps through them', async () => {
  await application.hold({ 'pelmor-wrapper:getBlockContent': 500 });
  await application.open('links.pelm');
  await press('Control+f');
  await page.getByRole('textbox', { name: 'Find' }).fill('owl');
  await status('1 of 4');
  await press('Enter');
  await expectCurrentMatchIn('.pelmor-preview .cm-line');
  await press('Enter');
  await expectCurrentMatchIn('.pelmor-preview .pelmor-preview .cm-line');
  await expect.poll(() => page.locator('.find-match').count()).toBe(4);
  await press('Escape');
  await expect.poll(() => page.locator('.find-match').count()).toBe(0);
});

test("a plugin's code editors edit a far block, show a value and follow their owner", async () => {
  const text = await application.open('plugin.pelm');
  await press('Control+f');
  await page.getByRole('textbox', { name: 'Find' }).fill('far');
  await press('Enter');
  await expectCurrentMatchIn('.cm-line');
  await press('Escape');
  await page.keyboard.type('bad');
  const editors = text.locator('.cm-content');
  await expect.poll(() => editors.allTextContents()).toEqual(['bad {{vault.key}}', 'bad {{vault.key}}', '']);
  await text.locator('.cm-lint-marker-error').waitFor();
  expect(await text.locator('[data-variable-label="Vault"]').count()).toBe(2);

  await editors.nth(1).click();
  await page.keyboard.type('refused');
  await editors.nth(2).click();
  await page.keyboard.type('sent!kept');
  expect(await editors.allTextContents()).toEqual(['bad {{vault.key}}', 'bad {{vault.key}}', 'kept']);
  await expectSaved('plugin.pelm', /body: bad \{\{vault.key/);
});
