import type { BlockNode } from '@pelmor/contract';
import type { DocumentSchema } from '../schema/DocumentSchema';
import { isPlaceholderType } from '../schema/preservedBlocks';
import { readBlock } from './readBlock';

function isKnown(node: BlockNode, schema: DocumentSchema): boolean {
  if (isPlaceholderType(schema, node.type)) return true;
  if (!(node.marks ?? []).every((mark) => mark.type in schema.marks)) return false;
  return node.type in schema.nodes && (node.content ?? []).every((child) => isKnown(child, schema));
}

/**
 * Reads the text between a block's fences into a node that the schema can hold; throws when it holds no block. A
 * block that the schema doesn't know is kept as its own text.
 */
export function parseBlockFence(body: string, schema: DocumentSchema): BlockNode {
  const node = readBlock(body, false) as BlockNode;
  if (!isKnown(node, schema)) {
    const { pluginId, pluginVersion } = node.attrs ?? {};
    if (!pluginId || !schema.nodes.missingPluginBlock) {
      return { type: 'codeBlock', attrs: { language: 'pelm', body } };
    }
    const attrs = { pluginId, pluginVersion: pluginVersion ?? null, blockType: node.type, rawText: body };
    return { type: 'missingPluginBlock', attrs };
  }
  const isBlock = schema.nodes[node.type]?.spec.group?.split(' ').includes('block');
  return isBlock ? node : { type: 'paragraph', content: [node] };
}
