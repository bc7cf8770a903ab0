import { expect, test } from 'vitest';
import { extractPelmorBlocks, isDocument, isValidMarkdown } from './pastedTexts';
import { PasteOrchestrator } from './pasteOrchestrator';

test.each([
  ['| a | b |\n|---|:-:|', true],
  ['**bold**', true],
  ['# Title\n- item', true],
  ['- a snake_case_name of _mine_', true],
  ['Say:\n```js\ncode\n```', true],
  ['```js\ncode', false],
  ['# build\ndef __init__(self, *a, **b):\n  x_y_z = a * b * 2', false],
  ['# build *all* of it\ndef run():\n\tpass', false],
  ['# *Title*\nTwo:\n - first\n   goes on\n\n    - deeper', true],
  ['# Only a title', false],
  ['* Connected\n> GET / HTTP/1.1\n> Accept: */*\n< HTTP/1.1 200 OK', false],
  ['> GET / HTTP/1.1\n> Accept: */*', false],
  ['name   note\n-----  ----\nmug_1  **new**', false],
  ['2 * 3 * 4', false],
  ['[a]\n(b)\n> quote', false],
  ['| a | b |', false],
  ['['.repeat(500_000), false],
  [`a${' '.repeat(500_000)}`, false],
  [`${'a\n'.repeat(5)}${' '.repeat(500_000)}`, false],
])('whether text %# is markdown', (text, isMarkdown) => {
  expect(isValidMarkdown(text)).toBe(isMarkdown);
});

test.each([
  ['[{"type":"paragraph"}]', 1],
  ['<!-- pelmor-version: 1.2.3\n-->\n[{"type":"a","attrs":{"body":"-->"}},{"type":"b"}]', 2],
  ['[{"type":"paragraph"},null]', 0],
  ['{"type":"paragraph"}', 0],
  ['[{"type":', 0],
])('%s holds %i blocks', (text, count) => {
  expect(extractPelmorBlocks(text)).toHaveLength(count);
});

test.each([
  ['---\nversion: 1.2.3\ngeneratedBy: Pelmor app\n---\n\n- item', true],
  ['Answer:\n```pelm\ntype: a\n```', true],
  ['---\ntitle: Notes\n---\n\n- item', false],
  ['```pelm', false],
])('whether text %# is a document of ours', (text, isOurs) => {
  expect(isDocument(text)).toBe(isOurs);
});

test('a block passes its first owner, then the extensions in their order, past one that fails', () => {
  const orchestrator = new PasteOrchestrator();
  const adding = (word: string) => (block: { type: string; text?: string }) => ({
    ...block,
    text: `${block.text ?? ''}${word}`,
  });
  const extend = (extendBlock: ReturnType<typeof adding>) =>
    orchestrator.registerBlockExtension({ blockType: 'a', extendBlock }, 'other');
  extend(adding('too early'));
  orchestrator.registerBlockOwner(
    'a',
    { blockType: 'a', allowExtensions: true, processBlock: adding('1') },
    'one',
  );
  const undoRefused = orchestrator.registerBlockOwner('a', { blockType: 'a' }, 'two');
  undoRefused();
  extend(adding('2'));
  extend(() => {
    throw new Error('broken');
  });
  extend(adding('removed'))();
  extend(adding('3'));
  expect(orchestrator.processBlock({ type: 'a', content: [{ type: 'a' }, { type: 'b' }] })).toEqual({
    type: 'a',
    text: '123',
    content: [{ type: 'a', text: '123' }, { type: 'b' }],
  });
});
