import { EditorState } from '@codemirror/state';
import { expect, test } from 'vitest';
import { jsonHint } from './jsonHint';

test.each([
  ['"a": 1', '{\n  "a": 1\n}'],
  ['{"a": 1}', '{"a": 1}'],
  ['\n// all\n [1]', '\n// all\n [1]'],
  ['{{payload}}', '{{payload}}'],
  ['\n  ', ''],
])('%j, put into an empty JSON text, gives %j', (insert, text) => {
  const empty = EditorState.create({ extensions: jsonHint });
  const { state } = empty.update({ changes: { from: 0, insert }, userEvent: 'input.paste' });
  expect(state.doc.toString()).toBe(text);
});
