import { Schema } from '@tiptap/pm/model';
import { EditorState, TextSelection } from '@tiptap/pm/state';
import { expect, test } from 'vitest';
import { isWithin, moveBlocks, resolveDragRange } from './moveBlocks';

const attrs = { uid: { default: null } };
const schema = new Schema({
  nodes: {
    doc: { content: 'block+' },
    paragraph: { group: 'block', content: 'text*', attrs },
    'request-separator': { group: 'block', content: 'text*', attrs },
    text: {},
  },
});
const BLOCKS = 'abc|de';
const doc = schema.node(
  'doc',
  null,
  [...BLOCKS].map((uid) =>
    schema.node(uid === '|' ? 'request-separator' : 'paragraph', { uid }, schema.text(uid)),
  ),
);
const at = (uid: string) => (uid === '$' ? doc.content.size : BLOCKS.indexOf(uid) * 3);

test.each([
  ['one block down', 'a', '', '', 'd', 'bc|ade'],
  ['one block to the end', 'b', '', '', '$', 'ac|deb'],
  ['onto its own edge', 'b', '', '', 'c', 'abc|de'],
  ['marked blocks, in their order', 'c', 'ca', '', 'e', 'b|dace'],
  ['marks across a separator', 'c', 'cd', '', 'a', 'cab|de'],
  ['marks elsewhere', 'e', 'ab', '', 'a', 'eabc|d'],
  ['a selection', 'b', '', 'bc', 'a', 'bca|de'],
  ['a selection across a separator', 'c', '', 'cd', 'a', 'cab|de'],
])('dragging: %s', (_name, grip, marked, [from, to], before, expected) => {
  const selection = from && to ? TextSelection.create(doc, at(from) + 1, at(to) + 2) : undefined;
  const state = EditorState.create({ doc, selection });
  const moved = resolveDragRange(state, at(grip), [...marked]);
  const { tr } = state;
  if (!isWithin(moved, at(before))) moveBlocks(tr, moved, at(before));
  expect(tr.doc.textContent).toBe(expected);
});
