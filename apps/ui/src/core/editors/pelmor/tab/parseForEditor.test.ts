import { parseMarkdown } from '@pelmor/document';
import { getSchema } from '@tiptap/core';
import { expect, test } from 'vitest';
import { getExtensionsAndSchema } from '../usePelmorExtensionsAndSchema';
import { LongDocument, parseAhead, parseForEditor } from './parseForEditor';

test.each([
  ['a letter with thousands of accents', `a${'\u0301'.repeat(3000)}`, true],
  [
    'an endless word in a block',
    `\`\`\`pelm\ntype: rest-file\nattrs: {filePath: ${'ب'.repeat(3000)}}\n---\n\`\`\``,
    true,
  ],
  ['a long sentence without spaces', '漢'.repeat(3000), false],
])('%s opens as text where drawing its blocks would take minutes', (_name, text, isLong) => {
  const { memoizedSchema } = getExtensionsAndSchema();
  const parse = () => parseForEditor(text, memoizedSchema, false);
  if (isLong) expect(parse).toThrow(LongDocument);
  else expect(parse().content).toHaveLength(1);
});

test('what was read ahead is taken only for the same text and the same types', () => {
  const { finalExtensions, memoizedSchema } = getExtensionsAndSchema();
  const withoutPictures = getSchema(finalExtensions.filter(({ name }) => name !== 'image'));
  const text = '![A picture](a.png)';
  for (const [aheadText, schema] of [
    [text, withoutPictures],
    ['Other text', memoizedSchema],
    [text, memoizedSchema],
  ] as const) {
    parseAhead(aheadText, schema);
    expect(parseForEditor(text, memoizedSchema, false)).toEqual(parseMarkdown(text, memoizedSchema));
  }
});
