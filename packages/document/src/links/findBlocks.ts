/** What links need to know of a node, as the editor or the headless reader gives it. */
export interface LinkableNode {
  type: string;
  attrs?: Record<string, unknown>;
  content?: LinkableNode[] | string;
}

const linkTypes = new Set(['linkedBlock', 'linkedFile']);

export function childrenOf<Node extends LinkableNode>(node: Node): Node[] {
  return Array.isArray(node.content) ? (node.content as Node[]) : [];
}

/** The block with a uid, at any depth; a link that has it is not the block. */
export function findBlockByUid<Node extends LinkableNode>(nodes: readonly Node[], uid: string): Node | null {
  for (const node of nodes) {
    const isLink = linkTypes.has(node.type);
    if (!isLink && node.attrs?.uid === uid) return node;
    const found = isLink ? null : findBlockByUid(childrenOf(node), uid);
    if (found) return found;
  }
  return null;
}

function isSeparator(node: LinkableNode): boolean {
  return node.type === 'request-separator';
}

/** The blocks between the separator with a uid and the next one; nothing without such a separator. */
export function getSectionBlocksByUid<Node extends LinkableNode>(
  nodes: readonly Node[],
  uid: string,
): Node[] {
  const start = nodes.findIndex((node) => isSeparator(node) && node.attrs?.uid === uid);
  if (start < 0) return [];
  const end = nodes.findIndex((node, index) => index > start && isSeparator(node));
  return nodes.slice(start + 1, end < 0 ? undefined : end);
}

/** What a link to a whole document brings: all of it but a separator at its very beginning. */
export function withoutLeadingSeparator<Node extends LinkableNode>(nodes: readonly Node[]): Node[] {
  return nodes.slice(nodes[0] && isSeparator(nodes[0]) ? 1 : 0);
}
