import { expect, test, vi } from 'vitest';
import { getExtensionsAndSchema } from '../usePelmorExtensionsAndSchema';
import { getCursorPosition, restoreSelection, saveCursorPosition } from './cursorPositions';

test('the 300 newest cursors are kept, also after text that is no JSON', () => {
  let stored = '{broken';
  vi.stubGlobal('localStorage', {
    getItem: () => stored,
    setItem: (_key: string, text: string) => {
      stored = text;
    },
  });
  expect(getCursorPosition('/0')).toBeNull();
  for (const number of [...Array(300).keys(), 0, 300])
    saveCursorPosition(`/${number}`, { from: 1, to: number });
  expect(['/0', '/1', '/2', '/300'].map((key) => getCursorPosition(key)?.to)).toEqual([0, undefined, 2, 300]);
});

test.each([
  [{ from: 2, to: 500 }, [2, 5]],
  [{ from: 6, to: 7 }, [6, 7]],
  [{ from: 6, to: 6 }, [6, 6]],
  [null, [5, 5]],
])('the saved cursor %j opens at %j', (saved, range) => {
  const { memoizedSchema: schema } = getExtensionsAndSchema();
  const doc = schema.node('doc', null, [
    schema.node('paragraph', null, schema.text('Text')),
    schema.node('codeBlock'),
    schema.node('request-separator'),
  ]);
  const { from, to } = restoreSelection(doc, saved);
  expect([from, to]).toEqual(range);
});
