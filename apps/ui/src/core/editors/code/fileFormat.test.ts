/*
 * Opens a file's text as an editor state without a view, edits it, and compares what `fileTextOf`
 * would write with the line ends and byte-order mark expected. Positions count in the shown text,
 * where each line break is one character.
 */
import { history, undo } from '@codemirror/commands';
import { indentUnit } from '@codemirror/language';
import { EditorState, type TransactionSpec } from '@codemirror/state';
import { expect, test } from 'vitest';
import { fileFormat, fileTextOf, readFormat, shownText } from './fileFormat';

const open = (text: string) =>
  EditorState.create({ doc: shownText(text), extensions: [history(), fileFormat(readFormat(text))] });
/**
 * Each change is applied to the state that the one before it left.
 */
const edit = (text: string, ...changes: TransactionSpec[]) =>
  fileTextOf(changes.reduce((state, change) => state.update(change).state, open(text)));

test.each([
  ['a\nb', 'a\nb.'],
  ['a\nb\n', 'a\nb\n.'],
  ['\ufeffa\r\nb\r\n', '\ufeffa\r\nb\r\n.'],
  ['a\rb\r\nc\nd\r\n', 'a\rb\r\nc\nd\r\n.'],
  ['\r\n\n\r\n', '\r\n\n\r\n.'],
])('only what was typed into %j changes', (text, typed) => {
  expect(edit(text)).toBe(text);
  expect(edit(text, { changes: { from: open(text).doc.length, insert: '.' } })).toBe(typed);
});

test('new lines end like most others, also beside one that ends otherwise', () => {
  const mixed = 'a\r\nb\nc\r\n';
  // Shown as "a\nb\nc\n", the text has its odd break from 3 to 4. What is inserted at 3 or at 4
  // stays outside it and gets "\r\n", the more common end.
  expect(edit(mixed, { changes: { from: 3, insert: '1\n' } })).toBe('a\r\nb1\r\n\nc\r\n');
  expect(edit(mixed, { changes: { from: 4, insert: '1\n' } })).toBe('a\r\nb\n1\r\nc\r\n');
  expect(edit(mixed, { changes: { from: 1, to: 4 } })).toBe('ac\r\n');
});

test('an undone deletion gives back the very same line ends', () => {
  const mixed = 'a\r\nb\nc\r\nd\re\r\n';
  let state = open(mixed).update({ changes: { from: 2, to: 8 } }).state;
  state = state.update({ changes: { from: 0, insert: '\n' }, annotations: [] }).state;
  // The first turn takes back the line added at the start, the second the deletion, with its "\n"
  // and "\r".
  for (let turn = 0; turn < 2; turn += 1) {
    undo({
      state,
      dispatch: (transaction) => {
        state = transaction.state;
      },
    });
  }
  expect(fileTextOf(state)).toBe(mixed);
});

test.each([
  ['', '  '],
  ['all:\n\tmake\n', '\t'],
  ['def a():\n    if b:\n        c\n    d\n', '    '],
  ['a:\n  b:\n    c: 1\n', '  '],
  ['/**\n * One\n */\nfunction a() {\n\treturn;\n}\n', '\t'],
])('a file goes on with its own indentation: %j', (text, indent) => {
  expect(open(text).facet(indentUnit)).toBe(indent);
});
