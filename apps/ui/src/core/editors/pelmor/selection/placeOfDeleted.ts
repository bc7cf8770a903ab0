import { NodeSelection, Selection, type Transaction } from '@tiptap/pm/state';
import { isSeparator } from '../sections/sections';
import { isInLiteralBlock } from './findAncestor';

/** Where blocks were deleted, by the selection that this left: what is typed or pasted next goes there. */
export const placesOfDeleted = new WeakMap<Selection, number>();

/**
 * Puts the cursor into the text beside the place of deleted blocks. Letters would change a request or a cell there, so
 * without such a text, a whole block is selected.
 */
export function selectPlaceOfDeleted(tr: Transaction, pos: number): Transaction {
  const $pos = tr.doc.resolve(pos);
  const { nodeBefore, nodeAfter } = $pos;
  const text = [Selection.findFrom($pos, 1), Selection.findFrom($pos, -1)].find(
    (found) => found && !(found instanceof NodeSelection) && !isInLiteralBlock(found.$from),
  );
  // The browser drops the selection of a first separator.
  const isBelow = !nodeBefore || (nodeAfter && isSeparator(nodeBefore));
  const block = isBelow ? pos : pos - nodeBefore.nodeSize;
  const selection = text ?? NodeSelection.create(tr.doc, block);
  // A document without blocks gets a paragraph, which the next paste replaces.
  if (tr.doc.content.size > 2) placesOfDeleted.set(selection, pos);
  return tr.setSelection(selection);
}
