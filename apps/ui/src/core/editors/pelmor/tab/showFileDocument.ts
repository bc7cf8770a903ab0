import { closeHistory } from '@tiptap/pm/history';
import type { Node, ResolvedPos } from '@tiptap/pm/model';
import { NodeSelection, type Selection, TextSelection } from '@tiptap/pm/state';
import type { EditorView } from '@tiptap/pm/view';
import { isSameNode } from '../schema/isSameDocument';

/** A block that has no id in the file keeps that of the editor, and is the same for all that. */
const isUnchanged = (shown: Node, read: Node, fileIds: ReadonlySet<unknown>): boolean =>
  (!fileIds.has(read.attrs.uid) || read.attrs.uid === shown.attrs.uid) && isSameNode(shown, read);

/** Which of the blocks is now the one that stood at `index`; below zero when it is gone. */
function findAgain(blocks: readonly Node[], shown: Node, index: number): number {
  const isIt = (read: Node | undefined) =>
    read && ((read.attrs.uid && read.attrs.uid === shown.attrs.uid) || isSameNode(read, shown));
  const found = isIt(blocks[index]) ? index : blocks.findIndex(isIt);
  return found < 0 && blocks[index]?.type === shown.type ? index : found;
}

/** What was selected in a block that is at `pos` now, as far as the block still has such a place. */
function selectInBlock(doc: Node, pos: number, { $anchor, $head }: Selection): Selection {
  const samePlace = ($before: ResolvedPos) => {
    let place = pos;
    let node = doc.nodeAt(pos);
    for (let depth = 1; depth < $before.depth && node && !node.isTextblock && node.childCount > 0; depth++) {
      const index = Math.min($before.index(depth), node.childCount - 1);
      place = doc.resolve(place + 1).posAtIndex(index);
      node = node.child(index);
    }
    return doc.resolve(place + 1 + Math.min($before.parentOffset, node?.content.size ?? 0));
  };
  const $cursor = samePlace($head);
  return TextSelection.between($anchor.index(0) === $head.index(0) ? samePlace($anchor) : $cursor, $cursor);
}

/**
 * Brings the editor to what its file holds now, in one undo step. Blocks around the change keep their views. `fileIds`
 * stand in the file; `read` has others for the rest, as when it is opened.
 */
export function showFileDocument(view: EditorView, read: Node, fileIds: ReadonlySet<unknown>): void {
  const { doc, tr, selection } = view.state;
  const shared = Math.min(doc.childCount, read.childCount);
  let start = 0;
  while (start < shared && isUnchanged(doc.child(start), read.child(start), fileIds)) start++;
  let end = 0;
  const fromEnd = (node: Node) => node.child(node.childCount - 1 - end);
  while (end < shared - start && isUnchanged(fromEnd(doc), fromEnd(read), fileIds)) end++;

  const $start = doc.resolve(0);
  const [from, to] = [$start.posAtIndex(start), $start.posAtIndex(doc.childCount - end)];
  const blocks = read.children.slice(start, read.childCount - end);
  if (from === to && blocks.length === 0) return;

  const isBlock = selection instanceof NodeSelection && selection.$from.depth === 0;
  const index = (isBlock ? selection.$from : selection.$head).index(0);
  const shown = index >= start && index < doc.childCount - end ? doc.child(index) : null;
  const again = shown ? findAgain(blocks, shown, index - start) : -1;
  const block = blocks[again];
  // With another id, a code block would get a new view, and the focus would be lost.
  if (shown && block && !fileIds.has(block.attrs.uid))
    blocks[again] = block.type.create({ ...block.attrs, uid: shown.attrs.uid }, block.content, block.marks);
  tr.replaceWith(from, to, blocks);
  if (shown) {
    // Not the nearest text: it may be an address, where what is typed next would go.
    const place = again < 0 ? Math.min(index, tr.doc.childCount - 1) : start + again;
    const pos = tr.doc.resolve(0).posAtIndex(place);
    const isText = tr.doc.child(place).isTextblock;
    if (again >= 0 && !isBlock) tr.setSelection(selectInBlock(tr.doc, pos, selection));
    else tr.setSelection(isText ? TextSelection.create(tr.doc, pos + 1) : NodeSelection.create(tr.doc, pos));
  }
  view.dispatch(closeHistory(tr).setMeta('fromFile', true));
  view.dispatch(closeHistory(view.state.tr));
}
