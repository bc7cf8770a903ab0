import type { BlockNode } from '@pelmor/contract';
import { firstIdsOf, hasUid, typesWithTopLevelUid } from '@pelmor/document';
import { Extension } from '@tiptap/core';
import type { Node } from '@tiptap/pm/model';
import { type EditorState, Plugin, PluginKey, type Transaction } from '@tiptap/pm/state';

const needsUid = (type: string, isTopLevel: boolean): boolean =>
  isTopLevel || !typesWithTopLevelUid.has(type);

export function idsOf(node: BlockNode, ids = new Set<unknown>()): Set<unknown> {
  if (node.attrs?.uid) ids.add(node.attrs.uid);
  for (const child of node.content ?? []) idsOf(child, ids);
  return ids;
}

/** Gives the JSON of a text its ids, in place: in a long document that is much quicker than a transaction. */
export function stampIds(document: BlockNode, text = JSON.stringify(document)): void {
  const seen = new Set<unknown>();
  const nextId = firstIdsOf(text);
  const stamp = (parent: BlockNode) => {
    for (const node of parent.content ?? []) {
      if (hasUid(node.type)) {
        let uid: unknown = null;
        if (needsUid(node.type, parent === document)) {
          uid = node.attrs?.uid;
          if (!uid || seen.has(uid)) uid = nextId(parent === document ? node.type : `inner ${node.type}`);
          seen.add(uid);
        }
        node.attrs = { ...node.attrs, uid };
      }
      stamp(node);
    }
  };
  stamp(document);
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

/** Where the blocks of a document have come to stand, by their ids. */
function placesAfter(before: Node, transactions: readonly Transaction[]): Map<unknown, number> {
  const places = new Map<unknown, number>();
  before.descendants(({ attrs }, pos) => {
    if (attrs.uid)
      places.set(
        attrs.uid,
        transactions.reduce((at, { mapping }) => mapping.map(at), pos),
      );
  });
  return places;
}

function mendIds(
  transactions: readonly Transaction[],
  before: EditorState,
  state: EditorState,
): Transaction | null {
  const { doc } = state;
  const holders = new Map<unknown, { node: Node; pos: number }>();
  const mended = new Map<number, string | null>();
  let places: Map<unknown, number> | undefined;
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
    if (holder) places ??= placesAfter(before.doc, transactions);
    // A copy may stand above its original.
    const isOwner = holder && (isSplitOff || places?.get(uid) === pos);
    if (isOwner) holders.set(uid, { node, pos });
    mended.set(isOwner ? holder.pos : pos, crypto.randomUUID());
  });
  return mended.size > 0 ? setUids(state, mended).setStoredMarks(state.storedMarks) : null;
}

/** Every block has a `uid` that no other has. Of two with the same, the one that had it before keeps it, else the first. */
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
      appendTransaction: (transactions, before, state) =>
        transactions.some(({ docChanged }) => docChanged) ? mendIds(transactions, before, state) : null,
    }),
  ],
});
