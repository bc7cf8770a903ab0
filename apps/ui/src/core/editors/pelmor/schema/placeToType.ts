import type { Node, Schema } from '@tiptap/pm/model';

const made = new Set<unknown>();

/** An empty paragraph for a cursor that a click or a key has led below a block. */
export function placeToType(schema: Schema): Node {
  const uid = crypto.randomUUID();
  made.add(uid);
  return schema.node('paragraph', { uid });
}

/** The document's last block, if it is such a place and still empty: no change of the user's, and not saved. */
export const unusedPlace = ({ lastChild }: Node): Node | null =>
  lastChild?.childCount === 0 && made.has(lastChild.attrs.uid) ? lastChild : null;
