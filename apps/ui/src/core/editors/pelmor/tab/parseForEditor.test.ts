import { expect, test } from 'vitest';
import { getExtensionsAndSchema } from '../usePelmorExtensionsAndSchema';
import { LongDocument, parseForEditor } from './parseForEditor';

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
