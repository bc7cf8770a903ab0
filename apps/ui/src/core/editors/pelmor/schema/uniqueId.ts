import type { BlockNode } from '@pelmor/contract';
import { hasUid, typesWithTopLevelUid } from '@pelmor/document';
import { Extension } from '@tiptap/core';
import type { Node } from '@tiptap/pm/model';
import { type EditorState, Plugin, PluginKey, type Transaction } from '@tiptap/pm/state';

const needsUid = (type: string, isTopLevel: boolean): boolean =>
  isTopLevel || !typesWithTopLevelUid.has(type);

/** Gives a document's JSON its ids, in place: in a long document that is much quicker than a transaction. */
export function stampIds(parent: BlockNode, seen = new Set<unknown>()): void {
  for (const node of parent.content ?? []) {
    if (hasUid(node.type)) {
      let uid = needsUid(node.type, parent.type === 'doc') ? node.attrs?.uid || undefined : null;
      if (uid === undefined || (uid !== null && seen.has(uid))) uid = crypto.randomUUID();
      seen.add(uid);
      node.attrs = { ...node.attrs, uid };
    }
    stampIds(node, seen);
  }
}

type Uids = ReadonlyMap<number, string | null>;

/** A node, found at `pos`, whose inside has other ids at some positions. */
function withUids(node: Node, pos: number, uids: Uids): Node {
  let start = pos + 1;
  const children = node.children.map((child) => {
    const mended = withUids(child, start, uids);
    start += child.nodeSize;
    return mended;
  });
  const uid = uids.get(pos);
  if (uid === undefined && children.every((child, index) => child === node.child(index))) return node;
  return node.type.create(uid === undefined ? node.attrs : { ...node.attrs, uid }, children, node.marks);
}

/** Each step copies the list of all blocks: for a long paste, that would take half a minute. */
const MOST_STEPS = 50;

function setUids({ doc, selection, tr }: EditorState, uids: Uids): Transaction {
  if (uids.size <= MOST_STEPS) {
    for (const [pos, uid] of uids) tr.setNodeAttribute(pos, 'uid', uid);
    return tr;
  }
  const blocks = withUids(doc, -1, uids).children;
  const isOther = (block: Node, index: number) => block !== doc.child(index);
  const [first, end] = [blocks.findIndex(isOther), blocks.findLastIndex(isOther) + 1];
  const $start = doc.resolve(0);
  tr.replaceWith($start.posAtIndex(first), $start.posAtIndex(end), blocks.slice(first, end));
  return tr.setSelection(selection.getBookmark().resolve(tr.doc));
}

function mendIds(state: EditorState): Transaction | null {
  const { doc } = state;
  const holders = new Map<unknown, { node: Node; pos: number }>();
  const mended = new Map<number, string | null>();
  doc.descendants((node, pos, parent) => {
    if (!hasUid(node.type.name)) return;
    const { uid } = node.attrs;
    if (!needsUid(node.type.name, parent === doc)) {
      if (uid) mended.set(pos, null);
      return;
    }
    const holder = uid ? holders.get(uid) : undefined;
    if (uid && !holder) return void holders.set(uid, { node, pos });
    // Enter at the start of a text leaves an empty block before it; links must go on leading to the text.
    const isSplitOff = holder?.node.isTextblock && holder.node.nodeSize === 2 && holder.pos + 2 === pos;
    if (isSplitOff) holders.set(uid, { node, pos });
    mended.set(isSplitOff ? holder.pos : pos, crypto.randomUUID());
  });
  return mended.size > 0 ? setUids(state, mended).setStoredMarks(state.storedMarks) : null;
}

/** Every block has a `uid` that no other has. Of two with the same, the first keeps it. */
export const uniqueId = Extension.create({
  name: 'uniqueId',
  addGlobalAttributes() {
    const types = this.extensions.filter(({ type, name }) => type === 'node' && hasUid(name));
    return [
      {
        types: types.map(({ name }) => name),
        attributes: {
          uid: {
            default: null,
            parseHTML: (element) => element.getAttribute('data-uid'),
            renderHTML: ({ uid }) => (uid ? { 'data-uid': uid } : {}),
          },
        },
      },
    ];
  },
  addProseMirrorPlugins: () => [
    new Plugin({
      key: new PluginKey('uniqueIdPlugin'),
      appendTransaction: (transactions, _before, state) =>
        transactions.some(({ docChanged }) => docChanged) ? mendIds(state) : null,
    }),
  ],
});
