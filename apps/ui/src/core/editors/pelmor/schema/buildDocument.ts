import type { BlockNode } from '@pelmor/contract';
import { preserveUnknownNodes } from '@pelmor/document';
import type { Node, Schema } from '@tiptap/pm/model';
import { separateSectionColors } from '../sections/sectionColors';
import { stampIds } from './uniqueId';

/** A copy without texts of no length, which no schema takes. White space stays: it parts formatted words. */
export function dropEmptyTextNodes(node: BlockNode): BlockNode {
  if (!Array.isArray(node.content)) return { ...node };
  const content = node.content.filter((child) => child && (child.type !== 'text' || child.text));
  return { ...node, content: content.map(dropEmptyTextNodes) };
}

const prepare = (json: BlockNode, schema: Schema): BlockNode =>
  preserveUnknownNodes(dropEmptyTextNodes(json), schema);

function checked(json: BlockNode, schema: Schema): Node {
  const node = schema.nodeFromJSON(json);
  node.check();
  return node;
}

/** The node for JSON from a file, the clipboard or a plugin; throws when the schema rejects it. */
export const buildNode = (json: BlockNode, schema: Schema): Node => checked(prepare(json, schema), schema);

/** As `buildNode`, with an id for every block and no two neighbouring sections of one colour. */
export function buildDocument(json: BlockNode, schema: Schema): Node {
  const prepared = prepare(json, schema);
  stampIds(prepared);
  separateSectionColors(prepared);
  return checked(prepared, schema);
}
