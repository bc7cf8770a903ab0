import type { BlockNode } from '@pelmor/sdk';
import type { Node } from '@tiptap/pm/model';
import type { EditorView } from '@tiptap/pm/view';

const withoutIds = (node: Node | null) =>
  JSON.stringify(node, (name, value) => (name === 'uid' ? undefined : value));

/** The request may have been given a title, which stands before its address. */
const isUnchanged = (node: Node | null, { type, attrs, lastChild }: Node): boolean =>
  node?.type === type &&
  (lastChild ? withoutIds(node.lastChild) === withoutIds(lastChild) : node.attrs.body === attrs.body);

/** Puts other blocks in the place of a request's; false when the user has changed these. */
export function replaceRequest(view: EditorView, before: BlockNode[], after: BlockNode[]): boolean {
  if (view.isDestroyed) return false;
  const { tr, schema, doc } = view.state;
  const [old, [request, ...others]] = [before, after].map((blocks) =>
    blocks.map((block) => schema.nodeFromJSON(block)),
  ) as [Node[], Node[]];
  let isFound = false;
  doc.forEach((node, pos, index) => {
    const present = old.map((_, at) => doc.maybeChild(index + at));
    if (!request || !old.every((block, at) => isUnchanged(present[at] ?? null, block))) return;
    isFound = true;
    const size = present.reduce((sum, block) => sum + (block?.nodeSize ?? 0), 0);
    // Links point to the ids of blocks.
    const blocks = others.map(({ type, attrs, content }) => {
      const uid = present.find((block) => block?.type === type)?.attrs.uid ?? null;
      return type.create({ ...attrs, uid }, content);
    });
    tr.replaceWith(tr.mapping.map(pos + node.nodeSize), tr.mapping.map(pos + size), blocks);
    const urlEnd = tr.mapping.map(pos) + node.nodeSize - 1;
    // Only its text: the cursor would go to the next block with the rest.
    if (node.lastChild && request.lastChild && withoutIds(node.lastChild) !== withoutIds(request.lastChild))
      tr.replaceWith(urlEnd - node.lastChild.content.size - 1, urlEnd - 1, request.lastChild.content);
  });
  if (tr.docChanged) view.dispatch(tr);
  return isFound;
}
