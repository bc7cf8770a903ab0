import type { BlockNode } from '@pelmor/contract';

/** Cleans a node in place, so that a read-only preview can show it; null for an empty text. White space stays: it parts formatted words. */
export function sanitizePreviewDoc<Node>(node: Node): Node | null {
  if (typeof node !== 'object' || node === null) return node;
  const block = node as unknown as Omit<BlockNode, 'content'> & { content?: unknown };
  if (block.type === 'text' && !block.text) return null;
  if (block.type === 'paragraph' && typeof block.content === 'number') {
    block.content = [{ type: 'text', text: String(block.content) }];
  }
  if (Array.isArray(block.content)) {
    block.content = block.content.map((child) => sanitizePreviewDoc(child)).filter((child) => child !== null);
  }
  return node;
}
