import { NodeSelection, Selection, type Transaction } from '@tiptap/pm/state';
import { isSeparator } from '../sections/sections';
import { isInLiteralBlock } from './findAncestor';

/** Where blocks were deleted, by the selection that this left: what is typed or pasted next goes there. */
export const placesOfDeleted = new WeakMap<Selection, number>();

/**
 * Puts the cursor into the text beside the place of deleted blocks. Letters would change a request or a cell there, so
 * without such a text, a whole block is selected. Whoever deletes selected blocks one by one goes on with `nextBlock`,
 * also below a text.
 */
export function selectPlaceOfDeleted(tr: Transaction, pos: number, nextBlock = false): Transaction {
  const $pos = tr.doc.resolve(pos);
  const { nodeBefore, nodeAfter } = $pos;
  const isNextInSection = nodeAfter && !isSeparator(nodeAfter);
  const text = (nextBlock && isNextInSection ? [1] : [1, -1])
    .map((direction) => Selection.findFrom($pos, direction))
    .find((found) => found && !(found instanceof NodeSelection) && !isInLiteralBlock(found.$from));
  // The browser drops the selection of a first separator.
  const isBelow = !nodeBefore || isNextInSection || (nodeAfter && isSeparator(nodeBefore));
  const selection = text ?? NodeSelection.create(tr.doc, isBelow ? pos : pos - nodeBefore.nodeSize);
  // A document without blocks gets a paragraph, which the next paste replaces.
  if (tr.doc.content.size > 2 || !text) placesOfDeleted.set(selection, pos);
  return tr.setSelection(selection);
}
