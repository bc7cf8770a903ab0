import { meaningOf } from '@pelmor/document';
import { closeHistory } from '@tiptap/pm/history';
import { Fragment, type Node, type ResolvedPos } from '@tiptap/pm/model';
import { NodeSelection, type Selection, TextSelection } from '@tiptap/pm/state';
import type { EditorView } from '@tiptap/pm/view';
import { isSameNode } from '../schema/isSameDocument';
import { isUnusedPlace } from '../schema/placeToType';
import { isRequest, sectionsOf } from '../sections/sections';
import { BlockGap } from '../selection/BlockGap';

interface Saying {
  alone: string;
  /** With the request that it belongs to: those of a team have the same tables. */
  inSection: string;
}

/** What those blocks of a document say whose ids the other one lacks, by id. */
function readSayings(doc: Node, other: Node): Map<unknown, Saying> {
  const known = new Set(other.children.map(({ attrs }) => attrs.uid));
  const sayingOf = (node?: Node) => (node ? meaningOf(node.toJSON()) : '');
  const entries = sectionsOf(doc).flatMap(({ separator, blocks }) => {
    const nodes = [...(separator ? [separator] : []), ...blocks.map(({ node }) => node)];
    const left = nodes.filter(({ attrs }) => attrs.uid && !known.has(attrs.uid));
    const request = left.length > 0 ? sayingOf(nodes.find(isRequest)) : '';
    return left.map((node): [unknown, Saying] => {
      const alone = sayingOf(node);
      return [node.attrs.uid, { alone, inSection: `${request} ${alone}` }];
    });
  });
  return new Map(entries);
}

/**
 * The ids that the blocks of a changed file had here before. A text without ids gives all of them new ones, and so may
 * somebody's first save. The second map also has what is only likely: it will do for a response, but not for an id in a file.
 */
function findEarlierIds(
  shown: Node,
  read: Node,
): [sure: Map<unknown, unknown>, likely: Map<unknown, unknown>] {
  const [before, after] = [readSayings(shown, read), readSayings(read, shown)];
  const pairBy = (how: keyof Saying, earlierIds: Map<unknown, unknown>) => {
    const left = new Map<string, unknown[]>();
    for (const [uid, { [how]: saying }] of before) left.set(saying, [...(left.get(saying) ?? []), uid]);
    for (const [uid, { [how]: saying }] of after) {
      const earlier = left.get(saying)?.shift();
      if (!earlier) continue;
      earlierIds.set(uid, earlier);
      before.delete(earlier);
      after.delete(uid);
    }
    return earlierIds;
  };
  const sure = pairBy('inSection', new Map());
  return [sure, pairBy('alone', new Map(sure))];
}

/** Which of the blocks is now the one that stood at `index`; below zero when it is gone. */
function findAgain(
  blocks: readonly Node[],
  shown: Node | null,
  index: number,
  earlierIds: ReadonlyMap<unknown, unknown>,
): number {
  if (!shown) return -1;
  const isIt = (read: Node | undefined): boolean => {
    const uid = read?.attrs.uid;
    return uid ? (earlierIds.get(uid) ?? uid) === shown.attrs.uid : Boolean(read && isSameNode(read, shown));
  };
  const next = blocks[index];
  const found = isIt(next) ? index : blocks.findIndex(isIt);
  return found < 0 && next?.type === shown.type && !earlierIds.has(next.attrs.uid) ? index : found;
}

/** What was selected in a block that is at `pos` now, as far as the block still has such a place. */
function selectInBlock(doc: Node, pos: number, { $anchor, $head }: Selection): Selection {
  const samePlace = ($before: ResolvedPos) => {
    let place = pos;
    let node = doc.nodeAt(pos);
    for (let depth = 1; depth < $before.depth && node && !node.isTextblock && node.childCount > 0; depth++) {
      const before = $before.index(depth);
      const found = findAgain(node.children, $before.node(depth + 1), before, new Map());
      const index = found < 0 ? Math.min(before, node.childCount - 1) : found;
      place = doc.resolve(place + 1).posAtIndex(index);
      node = node.child(index);
    }
    return doc.resolve(place + 1 + Math.min($before.parentOffset, node?.content.size ?? 0));
  };
  const $cursor = samePlace($head);
  return TextSelection.between($anchor.index(0) === $head.index(0) ? samePlace($anchor) : $cursor, $cursor);
}

/** The user may be about to type there. What was typed there and deleted may come back from the file. */
function addUnusedPlaces(shown: Node, file: Node, fileIds: ReadonlySet<unknown>): Node {
  const blocks = [...file.children];
  const [, earlierIds] = findEarlierIds(shown, file);
  shown.forEach((node, _, index) => {
    if (!isUnusedPlace(node) || fileIds.has(node.attrs.uid)) return;
    // The next one above that the file still has: the place must stay in its request.
    let above = -1;
    for (let at = index - 1; above < 0 && at >= 0; at--)
      above = findAgain(blocks, shown.child(at), at, earlierIds);
    blocks.splice(above + 1, 0, node);
  });
  return file.copy(Fragment.from(blocks));
}

/**
 * Brings the editor to what its file holds now, in one undo step. Blocks around the change keep their views. `fileIds`
 * stand in the file, and are taken over; `file` has made up the others. False when the block with the cursor is gone.
 */
export function showFileDocument(view: EditorView, file: Node, fileIds: ReadonlySet<unknown>): boolean {
  const { doc, tr, selection } = view.state;
  const read = addUnusedPlaces(doc, file, fileIds);
  const isBlock = selection instanceof NodeSelection && selection.$from.depth === 0;
  const index = (isBlock ? selection.$from : selection.$head).index(0);
  const shown = doc.maybeChild(index);
  const [sure, likely] = findEarlierIds(doc, read);
  const again = findAgain(read.children, shown, index, likely);
  // With another id, a code block would get a new view, and the focus would be lost.
  const uid = read.maybeChild(again)?.attrs.uid;
  if (uid) for (const earlierIds of [sure, likely]) earlierIds.set(uid, shown?.attrs.uid);
  const blocks = read.children.map((block) => {
    const earlier = fileIds.has(block.attrs.uid) ? undefined : sure.get(block.attrs.uid);
    return earlier ? block.type.create({ ...block.attrs, uid: earlier }, block.content, block.marks) : block;
  });

  const isUnchanged = (old: Node, block: Node | undefined) =>
    block?.attrs.uid === old.attrs.uid && isSameNode(old, block as Node);
  const shared = Math.min(doc.childCount, blocks.length);
  let start = 0;
  while (start < shared && isUnchanged(doc.child(start), blocks[start])) start++;
  let end = 0;
  while (end < shared - start && isUnchanged(doc.child(doc.childCount - 1 - end), blocks.at(-1 - end))) end++;
  const $start = doc.resolve(0);
  const [from, to] = [$start.posAtIndex(start), $start.posAtIndex(doc.childCount - end)];
  const changed = blocks.slice(start, blocks.length - end);
  if (from === to && changed.length === 0) return true;

  tr.replaceWith(from, to, changed);
  if (index >= start && index < doc.childCount - end) {
    // Not the nearest text: it may be an address, where what is typed next would go.
    const place = again < 0 ? Math.min(index, tr.doc.childCount - 1) : again;
    const pos = tr.doc.resolve(0).posAtIndex(place);
    const isText = tr.doc.child(place).isTextblock;
    if (selection instanceof BlockGap) tr.setSelection(BlockGap.at(tr.doc, pos));
    else if (again >= 0 && !isBlock) tr.setSelection(selectInBlock(tr.doc, pos, selection));
    else tr.setSelection(isText ? TextSelection.create(tr.doc, pos + 1) : NodeSelection.create(tr.doc, pos));
  }
  view.dispatch(closeHistory(tr).setMeta('fromFile', true).setMeta('earlierIds', likely));
  view.dispatch(closeHistory(view.state.tr));
  return again >= 0;
}
