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

function mendIds(state: EditorState): Transaction | null {
  const { doc, tr } = state;
  const holders = new Map<unknown, { node: Node; pos: number }>();
  doc.descendants((node, pos, parent) => {
    if (!hasUid(node.type.name)) return;
    const { uid } = node.attrs;
    if (!needsUid(node.type.name, parent === doc)) {
      if (uid) tr.setNodeAttribute(pos, 'uid', null);
      return;
    }
    const holder = uid ? holders.get(uid) : undefined;
    if (uid && !holder) return void holders.set(uid, { node, pos });
    // Enter at the start of a text leaves an empty block before it; links must go on leading to the text.
    const isSplitOff = holder?.node.isTextblock && holder.node.nodeSize === 2 && holder.pos + 2 === pos;
    if (isSplitOff) holders.set(uid, { node, pos });
    tr.setNodeAttribute(isSplitOff ? holder.pos : pos, 'uid', crypto.randomUUID());
  });
  return tr.docChanged ? tr.setStoredMarks(state.storedMarks) : null;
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
