import { parseMarkdown } from '@pelmor/document';
import type { Node } from '@tiptap/pm/model';
import { EditorState, TextSelection, type Transaction } from '@tiptap/pm/state';
import type { EditorView } from '@tiptap/pm/view';
import { expect, test } from 'vitest';
import { buildDocument } from '../schema/buildDocument';
import { isSameDocument } from '../schema/isSameDocument';
import { placeToType } from '../schema/placeToType';
import { renumberSections } from '../sections/sectionNumbers';
import { getExtensionsAndSchema } from '../usePelmorExtensionsAndSchema';
import { DocumentText } from './DocumentText';
import { showFileDocument } from './showFileDocument';

const read = (text: string) => {
  const { memoizedSchema: schema } = getExtensionsAndSchema();
  return buildDocument(parseMarkdown(text, schema), schema);
};

const viewOf = (doc: Node, selection?: TextSelection) => {
  const transactions: Transaction[] = [];
  const view = {
    state: EditorState.create({ doc, selection }),
    dispatch(transaction: Transaction) {
      transactions.push(transaction);
      view.state = view.state.apply(transaction);
    },
  };
  return { view: view as EditorView, transactions };
};

test.each([
  ['its paragraph is shorter', 'One^\n\n- Two', 'On\n\n- Two', 'On^'],
  ['a paragraph came above, and the last changed', 'One\n\nTwo^\n\nThree', '0\n\nOne\n\nTwo\n\n3', 'Two^'],
  ['its list has fewer items', '- One\n- Two\n- Th^ree', '- One\n- T', 'T^'],
  ['an item came above', '- One\n- Two^\n- Three', '- New\n- One\n- Two\n- Three', 'Two^'],
  ['its paragraph is gone', 'One^\n\n- Two', '- Two', '^Two'],
])('the cursor when %s', (_name, before, after, expected) => {
  const doc = read(before);
  let cursor = 0;
  doc.descendants((node, pos) => {
    if (node.text?.includes('^')) cursor = pos + node.text.indexOf('^');
  });
  const { tr } = EditorState.create({ doc });
  tr.delete(cursor, cursor + 1);
  const { view } = viewOf(tr.doc, TextSelection.create(tr.doc, cursor));
  showFileDocument(view, read(after), new Set());
  const { doc: shown, selection } = view.state;
  expect(isSameDocument(shown, read(after))).toBe(true);
  const { parent, parentOffset } = selection.$from;
  expect(parent.textContent).toBe(expected.replace('^', ''));
  expect(parentOffset).toBe(expected.indexOf('^'));
});

test.each([
  ['below the last block', 4],
  ['between two', 2],
  ['below the second list', 3],
])('the cursor stays %s, where nothing has been typed yet, and no empty line is saved', (_name, index) => {
  const doc = read('- One\n\nTwo\n\n- Three\n\n***');
  const { tr } = EditorState.create({ doc });
  const pos = doc.resolve(0).posAtIndex(index);
  tr.insert(pos, placeToType(doc.type.schema));
  const withoutIds = read('New\n\nOther\n\n- One\n\nTwo\n\n- Three\n\n***');
  for (const file of [doc.copy(read('New\n\nOther').content.append(doc.content)), withoutIds]) {
    const { view } = viewOf(tr.doc, TextSelection.create(tr.doc, pos + 1));
    showFileDocument(view, file, new Set());
    expect(view.state.doc.childCount).toBe(7);
    expect(view.state.selection.$from.index(0)).toBe(index + 2);
    expect(new DocumentText(doc.type.schema, '').of(view.state.doc, '')).not.toContain('EMPTY_LINE');
  }
});

test('a place to type stays in its section when the block above it is gone', () => {
  const doc = read('One\n\n***\n\n# Two\n\nThree');
  const { tr } = EditorState.create({ doc });
  const pos = doc.resolve(0).posAtIndex(2);
  tr.insert(pos, placeToType(doc.type.schema));
  const { view } = viewOf(tr.doc, TextSelection.create(tr.doc, pos + 1));
  showFileDocument(view, doc.copy(doc.content.cut(0, pos - 1).append(doc.content.cut(pos))), new Set());
  expect(view.state.doc.children.map(({ textContent }) => textContent)).toEqual(['One', '', 'Two', 'Three']);
});

test.each([
  ['no ids', ''],
  ["the ids of somebody's first save", 'its own '],
])('responses and views stay with their sections when the file changes, and has %s', (_name, ownIds) => {
  const section = (label: string, id = '') =>
    `\`\`\`pelm\n---\ntype: request-separator\nattrs:\n${id && `  uid: ${id}\n`}  label: ${label}\n---\n\`\`\`\n\nThe same words\n`;
  const { view, transactions } = viewOf(
    read(['One', 'Two', 'Three'].map((label) => section(label)).join('\n')),
  );
  const before = view.state.doc;
  const after = ['New', 'Two', 'One', 'Last'].map((label) => section(label, ownIds && ownIds + label));
  const file = read(after.join('\n'));
  showFileDocument(view, file, new Set(ownIds && file.children.map(({ attrs }) => attrs.uid)));
  const [transaction] = transactions;
  const numbers = renumberSections(before, view.state.doc, transaction?.getMeta('earlierIds'));
  expect(Object.fromEntries(numbers ?? [])).toEqual({ 0: 0, 1: 3, 2: 2 });
  const idOf = ({ children }: Node, label: string) =>
    children.find(({ attrs }) => attrs.label === label)?.attrs.uid;
  expect(idOf(view.state.doc, 'Two')).toBe(ownIds ? 'its own Two' : idOf(before, 'Two'));
});
