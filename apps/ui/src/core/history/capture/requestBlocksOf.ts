import type { BlockNode } from '@pelmor/contract';
import { coreNodeTypes } from '@pelmor/document';
import { childrenOf, getTable, parseAuthNode, textOf } from '@pelmor/engine';

const isImported = ({ attrs }: BlockNode) => Boolean(attrs?.importedFrom);

/** Neither prose nor a response that was kept in the document. */
const belongsToRequest = ({ type }: BlockNode) =>
  type === 'runtime-variables' || !(type in coreNodeTypes || type === 'response' || type === 'response-doc');

function asOwn({ attrs, content, ...node }: BlockNode): BlockNode {
  const { importedFrom: _, ...kept } = attrs ?? {};
  return {
    ...node,
    ...(attrs && { attrs: { ...kept, ...(Boolean(kept.uid) && { uid: crypto.randomUUID() }) } }),
    ...(content && { content: content.map(asOwn) }),
  };
}

function withoutReplacedRows(block: BlockNode, own: BlockNode[]): BlockNode[] {
  const keys = new Set(getTable(block.type, { type: 'doc', content: own }).map(({ key }) => key));
  if (keys.size === 0) return [block];
  const tables = (block.content ?? [])
    .map((table) => ({
      ...table,
      content: table.content?.filter((row) => !keys.has(textOf(childrenOf(row)[0]))),
    }))
    .filter(({ content }) => content?.length);
  return tables.length > 0 ? [{ ...block, content: tables }] : [];
}

/**
 * The blocks that send a section's request from any document. Linked and inherited ones become own ones that can be
 * edited, so what the section's own blocks replace of them is left out, or follows those.
 */
export function requestBlocksOf(section: BlockNode[]): BlockNode[] {
  const blocks = section.filter(belongsToRequest);
  const own = blocks.filter((block) => !isImported(block));
  const ordered = [...own, ...blocks.filter(isImported)];
  const auth = ordered.find((block) => parseAuthNode({ type: 'doc', content: [block] }));
  return ordered
    .filter((block) => block.type !== 'auth' || block === auth)
    .flatMap((block) => (isImported(block) && block !== auth ? withoutReplacedRows(block, own) : block))
    .map(asOwn);
}
