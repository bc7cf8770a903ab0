import { closeHistory } from '@tiptap/pm/history';
import { Fragment, type Node } from '@tiptap/pm/model';
import { TextSelection } from '@tiptap/pm/state';
import type { EditorView } from '@tiptap/pm/view';
import { isSameNode } from '../schema/isSameDocument';

/** A block that has no id in the file has one in the editor, and is the same for all that. */
const isUnchanged = (shown: Node, read: Node): boolean =>
  (!read.attrs.uid || read.attrs.uid === shown.attrs.uid) && isSameNode(shown, read);

/** Brings the editor to what its file holds now, in one undo step. Blocks around the change keep their views. */
export function showFileDocument(view: EditorView, read: Node): void {
  const { doc, tr, selection } = view.state;
  const shared = Math.min(doc.childCount, read.childCount);
  let start = 0;
  while (start < shared && isUnchanged(doc.child(start), read.child(start))) start++;
  let end = 0;
  const fromEnd = (node: Node) => node.child(node.childCount - 1 - end);
  while (end < shared - start && isUnchanged(fromEnd(doc), fromEnd(read))) end++;

  const $start = doc.resolve(0);
  const [from, to] = [$start.posAtIndex(start), $start.posAtIndex(doc.childCount - end)];
  const blocks = Fragment.from(read.children.slice(start, read.childCount - end));
  if (from === to && blocks.size === 0) return;
  tr.replaceWith(from, to, blocks);
  if (selection.from < to && selection.to > from) {
    const kept = (pos: number) => tr.doc.resolve(Math.min(pos, tr.doc.content.size));
    tr.setSelection(TextSelection.between(kept(selection.anchor), kept(selection.head)));
  }
  view.dispatch(closeHistory(tr).setMeta('fromFile', true));
  view.dispatch(closeHistory(view.state.tr));
}
