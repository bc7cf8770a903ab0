import { parseMarkdown } from '@pelmor/document';
import type { Node } from '@tiptap/pm/model';
import { EditorState, TextSelection, type Transaction } from '@tiptap/pm/state';
import type { EditorView } from '@tiptap/pm/view';
import { expect, test } from 'vitest';
import { buildDocument } from '../schema/buildDocument';
import { isSameDocument } from '../schema/isSameDocument';
import { getExtensionsAndSchema } from '../usePelmorExtensionsAndSchema';
import { showFileDocument } from './showFileDocument';

const read = (text: string) => {
  const { memoizedSchema: schema } = getExtensionsAndSchema();
  return buildDocument(parseMarkdown(text, schema), schema);
};

const idsOf = ({ children }: Node) => children.map(({ attrs }) => attrs.uid);

test.each([
  ['its paragraph is shorter', 'One^\n\n- Two', 'On\n\n- Two', 'On^'],
  ['a paragraph came above, and the last changed', 'One\n\nTwo^\n\nThree', '0\n\nOne\n\nTwo\n\n3', 'Two^'],
  ['its list has fewer items', '- One\n- Two\n- Th^ree', '- One\n- T', 'T^'],
  ['its paragraph is gone', 'One^\n\n- Two', '- Two', '^Two'],
])('the cursor when %s', (_name, before, after, expected) => {
  const doc = read(before);
  let cursor = 0;
  doc.descendants((node, pos) => {
    if (node.text?.includes('^')) cursor = pos + node.text.indexOf('^');
  });
  const { tr } = EditorState.create({ doc });
  tr.delete(cursor, cursor + 1);
  const view = {
    state: EditorState.create({ doc: tr.doc, selection: TextSelection.create(tr.doc, cursor) }),
    dispatch(transaction: Transaction) {
      view.state = view.state.apply(transaction);
    },
  };
  showFileDocument(view as EditorView, read(after), new Set());
  const { doc: shown, selection } = view.state;
  expect(isSameDocument(shown, read(after))).toBe(true);
  // Two people who save it have the same ids, but for the block that is being written.
  const place = selection.$from.index(0);
  expect(idsOf(shown)).toEqual(idsOf(read(after)).with(place, shown.child(place).attrs.uid));
  const { parent, parentOffset } = selection.$from;
  expect(parent.textContent).toBe(expected.replace('^', ''));
  expect(parentOffset).toBe(expected.indexOf('^'));
});
