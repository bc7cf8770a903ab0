/*
 * Turns block JSON into checked nodes, puts them at the top level of the document near the cursor,
 * and selects the spot where typing should go on. All nodes are built before the document is
 * touched, so an invalid one throws and changes nothing. Tables are made from rows of text as the
 * same kind of JSON.
 */
import type { BlockNode } from '@pelmor/contract';
import type { Editor } from '@tiptap/core';
import type { Node, Schema } from '@tiptap/pm/model';
import { NodeSelection, Selection, TextSelection } from '@tiptap/pm/state';
import { focusFirstControl } from '../../../core/editors/pelmor/blocks/blockControls';
import { isEmptyParagraph, placeToType } from '../../../core/editors/pelmor/schema/placeToType';
import { drawBlockNow } from '../../../core/editors/pelmor/views/blockView';

/**
 * Each line becomes a paragraph. An empty line gets no text node, as ProseMirror doesn't allow
 * empty ones.
 */
const cell = (text: string): BlockNode => ({
  type: 'tableCell',
  content: text
    .split('\n')
    .map((line) => ({ type: 'paragraph', content: line ? [{ type: 'text', text: line }] : [] })),
});

export const tableJson = (rows: string[][] = []): BlockNode => ({
  type: 'table',
  content: (rows.length > 0 ? rows : [['', '']]).map((row) => ({ type: 'tableRow', content: row.map(cell) })),
});

function build(json: BlockNode, schema: Schema): Node {
  const given = schema.nodeFromJSON(json);
  // Adds required children that the JSON leaves out. It gives null if the content can't be made to
  // fit, and then check throws on the node as given.
  const block = given.type.createAndFill(given.attrs, given.content) ?? given;
  block.check();
  return block;
}

/** A method, selected so that typing replaces it; else the first text that is still empty, else the first text. */
function firstSelection(doc: Node, pos: number, block: Node): Selection {
  let found: Selection | undefined;
  block.descendants((node, offset) => {
    // The offset counts from inside the block, so one step enters the block and one the text. For
    // a block at 10 whose first child is a text block, the text starts at 10 + 0 + 2 = 12.
    const start = pos + offset + 2;
    if (node.isTextblock && (node.childCount === 0 || node.type.spec.field?.role === 'method'))
      found ??= TextSelection.create(doc, start, start + node.content.size);
  });
  const text = Selection.findFrom(doc.resolve(pos), 1, true);
  // The search can run on into later blocks, so its result counts only before this block's end.
  return found ?? (text && text.from < pos + block.nodeSize ? text : NodeSelection.create(doc, pos));
}

/** An empty paragraph gives them its place. Another one stays below them, for the next block. */
export function insertBlocks({ view, schema }: Editor, json: BlockNode | BlockNode[]): void {
  const blocks = [json].flat().map((block) => build(block, schema));
  const [first] = blocks;
  if (!first) return;
  const { tr, selection } = view.state;
  // Climbs to the top-level block around the cursor; the new blocks go in front of it. At depth 0
  // the selection already lies between such blocks.
  const pos = selection.$from.depth > 0 ? selection.$from.before(1) : selection.from;
  const line = isEmptyParagraph(tr.doc.nodeAt(pos)) ? [placeToType(schema)] : [];
  // An empty paragraph takes up two positions and is replaced whole. Otherwise the range is empty
  // and nothing is removed.
  tr.replaceWith(pos, pos + 2 * line.length, [...blocks, ...line]);
  view.focus();
  view.dispatch(tr.setSelection(firstSelection(tr.doc, pos, first)).scrollIntoView());
  // With the block still selected, the next letter would replace it.
  drawBlockNow(view.nodeDOM(pos));
  // A block with a body is left out, because its code editor takes the focus itself.
  if (view.state.selection instanceof NodeSelection && !('body' in first.attrs)) focusFirstControl(view, pos);
}
