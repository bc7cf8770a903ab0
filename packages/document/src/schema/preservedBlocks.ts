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

/** The editor's attribute that holds what a file says of a node beyond the attributes of its type. */
export const UNDECLARED = '__undeclared';

export function keepsUndeclared(schema: DocumentSchema, type: string): boolean {
  return schema.nodes[type]?.spec.attrs?.[UNDECLARED] !== undefined;
}

/** A newer plugin or the user may have written them. The plugin's name and version come anew with every save. */
function holdUndeclared(block: BlockNode, schema: DocumentSchema): BlockNode {
  if (!block.attrs || !keepsUndeclared(schema, block.type)) return block;
  const declared = schema.nodes[block.type]?.spec.attrs ?? {};
  const others = Object.entries(block.attrs).filter(
    ([name, value]) =>
      !(name in declared) && value !== null && name !== 'pluginId' && name !== 'pluginVersion',
  );
  if (others.length === 0) return block;
  return { ...block, attrs: { ...block.attrs, [UNDECLARED]: Object.fromEntries(others) } };
}

function releaseUndeclared(block: BlockNode): BlockNode {
  if (block.attrs?.[UNDECLARED] === undefined) return block;
  const { [UNDECLARED]: others, ...attrs } = block.attrs;
  return { ...block, attrs: { ...attrs, ...(others as object | null) } };
}

/**
 * Makes a document loadable by an editor that can't build all of it: every block of a disabled plugin, and every
 * node of an unknown type, becomes a holder of its own JSON. Attributes that a type lacks go into `UNDECLARED`.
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
  const held = holdUndeclared(block, schema);
  if (!Array.isArray(block.content)) return held as Node;
  return { ...held, content: block.content.map((child) => preserveUnknownNodes(child, schema)) } as Node;
}

/** Puts every held node back in place of its holder, and held attributes back among the others. */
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
  const released = releaseUndeclared(block);
  if (!Array.isArray(block.content)) return released as Node;
  return { ...released, content: block.content.map((child) => restorePreservedNodes(child)) } as Node;
}
