import { GapCursor } from '@tiptap/pm/gapcursor';
import type { Node } from '@tiptap/pm/model';
import {
  NodeSelection,
  Selection,
  type SelectionBookmark,
  TextSelection,
  type Transaction,
} from '@tiptap/pm/state';
import type { Mappable } from '@tiptap/pm/transform';
import { isSeparator } from '../sections/sections';
import type { Direction } from './moveToNextStop';

/**
 * The cursor between two top-level blocks. The framework's own would move into a request's method when a block beside it
 * changes.
 */
export class BlockGap extends GapCursor {
  static at(doc: Node, pos: number): Selection {
    const $pos = doc.resolve(pos);
    return $pos.depth === 0 ? new BlockGap($pos) : Selection.near($pos);
  }
  override map(doc: Node, mapping: Mappable): Selection {
    return BlockGap.at(doc, mapping.map(this.head));
  }
  override getBookmark(): SelectionBookmark {
    return bookmark(this.head);
  }
}

const bookmark = (pos: number): SelectionBookmark => ({
  map: (mapping) => bookmark(mapping.map(pos)),
  resolve: (doc) => BlockGap.at(doc, pos),
});

/** Whether the cursor stands between blocks, or a block is selected as a whole. */
export const isOutsideText = (selection: Selection): boolean =>
  selection instanceof BlockGap || (selection instanceof NodeSelection && selection.node.isBlock);

/** The cursor for a place between blocks: in the text beside it, first in that direction, or else in the gap. */
export function cursorBetween(doc: Node, pos: number, first: Direction = 1): Selection {
  const { nodeBefore, nodeAfter } = doc.resolve(pos);
  // A list is no such text: what is pasted would become a part of its item.
  const places = [
    ...(nodeAfter?.isTextblock ? [pos + 1] : []),
    ...(nodeBefore?.isTextblock ? [pos - 1] : []),
  ];
  const place = places.at(first > 0 ? 0 : -1);
  return place === undefined ? BlockGap.at(doc, pos) : TextSelection.create(doc, place);
}

/** For a click on a block without text: below it, or above. Selected, it would go at the next Backspace. */
export function cursorAtBlock(doc: Node, pos: number, isAbove = false): Selection {
  const block = doc.nodeAt(pos);
  if (isSeparator(block)) return cursorBetween(doc, pos + 1);
  return BlockGap.at(doc, isAbove ? pos : pos + (block?.nodeSize ?? 0));
}

export const selectPlaceOfDeleted = (tr: Transaction, pos: number, first?: Direction): Transaction =>
  tr.setSelection(cursorBetween(tr.doc, pos, first)).setMeta('isUnseen', true);
