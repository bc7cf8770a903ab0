import type { Node } from '@tiptap/pm/model';
import { isSeparator } from '../sections/sections';

/**
 * Where the cursor goes after what stood at `pos` was deleted, so that a paste puts it back there: to the end of the
 * block above, when the one below has no text and would be selected as a whole.
 */
export function placeOfDeleted(doc: Node, pos: number): number {
  const { nodeBefore, nodeAfter } = doc.resolve(pos);
  // The browser drops the selection of a first separator, and with it the next paste.
  return nodeAfter?.isAtom && nodeBefore && !isSeparator(nodeBefore) ? pos - 1 : pos;
}
