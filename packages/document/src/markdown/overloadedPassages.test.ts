/*
 * Checks which markdown is kept as marked source text instead of being parsed, and which text with
 * as many delimiters is still read normally. Several cases are also saved and read again, because
 * kept text has to survive that unchanged.
 */
import { expect, test } from 'vitest';
import { documentJsonToMarkdown, parseMarkdown } from '../index';
import { hostileTexts } from '../scripts/hostileTexts';

test.each(Object.entries(hostileTexts))('%s stays source text, between prose that is read', (_, text) => {
  const document = parseMarkdown(`# Before\n\n${text}\n\n**after**`);
  expect(document.content).toMatchObject([
    { type: 'heading' },
    { content: [{ marks: [{ type: 'source' }] }] },
    { content: [{ marks: [{ type: 'bold' }], text: 'after' }] },
  ]);
  const saved = documentJsonToMarkdown(document);
  expect(saved).toContain(text);
  expect(parseMarkdown(saved)).toEqual(document);
});

// `findOverloadedPassages` picks nothing in these texts, as no paragraph or cell has too many
// delimiters. Here the whole document is kept, so even `Before` is part of the single source text.
test.each([
  ['a table of 6,000 rows', `| a | b |\n| - | - |${'\n| a cell | another |'.repeat(6000)}`],
  ['a list of 2,000 short lines', Array(1000).fill('- a\n  - b').join('\n')],
  ['1,001 definitions', Array.from({ length: 1001 }, (_, index) => `[a${index}]: http://b`).join('\n')],
])('%s is kept as it stands', (_, text) => {
  const document = parseMarkdown(`Before\n\n${text}\n`);
  const source = { type: 'text', marks: [{ type: 'source' }], text: `Before\n\n${text}` };
  expect(document.content).toEqual([{ type: 'paragraph', content: [source] }]);
  expect(documentJsonToMarkdown(document)).toContain(`\nBefore\n\n${text}`);
});

// The bounds count for each paragraph or cell, not for the block around it. The list has 7 × 600 =
// 4,200 delimiters, but each item's paragraph only 6; code has no inline markdown at all.
test.each([
  ['codeBlock', `\`\`\`\n${'*'.repeat(5000)}\n${'1. '.repeat(100)}a\n\`\`\``],
  ['bulletList', '* **a** [b](c)\n'.repeat(600).trim()],
  ['table', `| a |\n| - |${'\n| **a** [b](c) |'.repeat(600)}`],
])('many delimiters are harmless in a %s', (type, text) => {
  const document = parseMarkdown(text);
  expect(document.content).toMatchObject([{ type }]);
  expect(JSON.stringify(document)).not.toContain('source');
});

// `hasTooManyDelimiters` gives up at the 33rd open bracket, one deeper than the 32 levels allowed.
test('a typed text of 10,000 brackets is saved as a block', () => {
  const paragraph = { type: 'paragraph', content: [{ type: 'text', text: '['.repeat(10_000) }] };
  const saved = documentJsonToMarkdown({ type: 'doc', content: [paragraph] });
  expect(saved).toContain('```pelm');
  expect(parseMarkdown(saved).content).toMatchObject([paragraph]);
});

// One anchored row and two aliases of it have to become three separate rows.
test('a few aliases are read', () => {
  const yaml = 'type: table\nrows:\n  - &row {row: [Accept, application/json]}\n  - *row\n  - *row';
  expect(
    JSON.stringify(parseMarkdown(`\`\`\`pelm\n---\n${yaml}\n---\n\`\`\``)).match(/tableRow/g),
  ).toHaveLength(3);
});
