import type { BlockNode, BlockOwner } from '@pelmor/contract';
import type { DocumentSchema, NodeTypeSpec } from './DocumentSchema';

/** Which plugin owns which block type. A later registration of a type replaces the earlier one. */
export const blockOwnership = new Map<string, BlockOwner>();

export function registerBlockOwnership(
  blockType: string,
  pluginId: string,
  pluginName: string,
  pluginVersion: string,
): void {
  blockOwnership.set(blockType, { pluginId, pluginName, pluginVersion });
}

/**
 * The node type that stands for a block type of a disabled plugin. `__preserved` holds the whole node as it was
 * read; the other attributes let the rest of the editor treat the block as usual.
 */
export const placeholderNodeType = {
  group: 'block',
  content: 'block*',
  attrs: {
    __preserved: { default: null },
    uid: { default: null },
    body: { default: null },
    language: { default: null },
    fieldName: { default: null },
    importedFrom: { default: null },
    authType: { default: null },
  },
} as const satisfies NodeTypeSpec;

export function isPlaceholderType(schema: DocumentSchema, type: string): boolean {
  return schema.nodes[type]?.spec.attrs?.__preserved !== undefined;
}

/**
 * Makes a document loadable by an editor that can't build all of it: every block of a disabled plugin, and every
 * node of an unknown type, becomes a holder of its own JSON.
 */
export function preserveUnknownNodes<Node>(node: Node, schema: DocumentSchema): Node {
  if (typeof node !== 'object' || node === null) return node;
  const block = node as unknown as BlockNode;
  if (isPlaceholderType(schema, block.type)) {
    if (block.attrs?.__preserved) return node;
    const kept: Record<string, unknown> = { __preserved: block };
    for (const name of Object.keys(placeholderNodeType.attrs)) {
      if (name !== '__preserved' && block.attrs?.[name] !== undefined) kept[name] = block.attrs[name];
    }
    return { type: block.type, attrs: kept } as Node;
  }
  if (!schema.nodes[block.type]) return { type: block.type, attrs: { __preserved: block } } as Node;
  if (!Array.isArray(block.content)) return node;
  return { ...block, content: block.content.map((child) => preserveUnknownNodes(child, schema)) } as Node;
}

/** Puts every held node back in place of its holder. */
export function restorePreservedNodes<Node>(node: Node): Node {
  if (typeof node !== 'object' || node === null) return node;
  const block = node as unknown as BlockNode;
  const preserved = block.attrs?.__preserved as BlockNode | null | undefined;
  if (preserved) {
    // A copy made in the editor got an id of its own.
    const uid = block.attrs?.uid;
    if (!uid || !preserved.attrs?.uid || preserved.attrs.uid === uid) return preserved as Node;
    return { ...preserved, attrs: { ...preserved.attrs, uid } } as Node;
  }
  if (!Array.isArray(block.content)) return node;
  const content = block.content.map((child) => restorePreservedNodes(child));
  // The writer knows unchanged blocks by their identity.
  return content.every((child, index) => child === block.content?.[index])
    ? node
    : ({ ...block, content } as Node);
}
