import type { Node, Schema } from '@tiptap/pm/model';
import { TextSelection, type Transaction } from '@tiptap/pm/state';
import { StepMap } from '@tiptap/pm/transform';

const made = new Set<unknown>();

export const isEmptyParagraph = (node: Node | null): boolean =>
  node?.type.name === 'paragraph' && node.childCount === 0;

/** An empty paragraph for a cursor between blocks. */
export function placeToType(schema: Schema): Node {
  const uid = crypto.randomUUID();
  made.add(uid);
  return schema.node('paragraph', { uid });
}

/** Puts the cursor into the empty paragraph at `pos`; where there is none, one is made. */
export function selectPlaceToType(tr: Transaction, pos: number): Transaction {
  if (!isEmptyParagraph(tr.doc.nodeAt(pos))) tr.insert(pos, placeToType(tr.doc.type.schema));
  return tr.setSelection(TextSelection.create(tr.doc, pos + 1));
}

/** Whether a block is such a place and still empty: no change of the user's, and not saved. */
export const isUnusedPlace = (node: Node): boolean => isEmptyParagraph(node) && made.has(node.attrs.uid);

/** Maps positions to those in the document as it is saved, and opened again. */
export function withoutUnusedPlaces(doc: Node): StepMap {
  const ranges: number[] = [];
  doc.forEach((node, pos) => {
    if (isUnusedPlace(node)) ranges.push(pos, node.nodeSize, 0);
  });
  return new StepMap(ranges);
}
