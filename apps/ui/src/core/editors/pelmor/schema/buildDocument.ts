import type { BlockNode } from '@pelmor/contract';
import { preserveUnknownNodes } from '@pelmor/document';
import { Fragment, type Node, type Schema } from '@tiptap/pm/model';
import { separateSectionColors } from '../sections/sectionColors';
import { isOwned } from '../selection/findAncestor';
import { stampIds } from './uniqueId';

/** A copy without texts of no length, which no schema takes. White space stays: it parts formatted words. */
export function dropEmptyTextNodes(node: BlockNode): BlockNode {
  if (!Array.isArray(node.content)) return { ...node };
  const content = node.content.filter((child) => child && (child.type !== 'text' || child.text));
  return { ...node, content: content.map(dropEmptyTextNodes) };
}

const prepare = (json: BlockNode, schema: Schema): BlockNode =>
  preserveUnknownNodes(dropEmptyTextNodes(json), schema);

const withChildren = (node: Node, change: (child: Node) => Node): Node =>
  node.copy(Fragment.from(node.children.map(change)));

function complete(node: Node): Node {
  if (node.isTextblock || node.isLeaf) return node;
  const { type, attrs, content } = withChildren(node, complete);
  return type.createAndFill(attrs, content) ?? node;
}

/** A request that was written by hand without a method, or a table without rows, runs from the command line too. */
const completeOwned = (block: Node): Node => (isOwned(block) ? complete(block) : block);

function checked(json: BlockNode, schema: Schema): Node {
  const read = schema.nodeFromJSON(json);
  const node = read.type === schema.topNodeType ? withChildren(read, completeOwned) : completeOwned(read);
  node.check();
  return node;
}

/** The node for JSON from a file, the clipboard or a plugin; throws when the schema rejects it. */
export const buildNode = (json: BlockNode, schema: Schema): Node => checked(prepare(json, schema), schema);

/** As `buildNode` for the JSON of a text, with an id for every block and no two neighbouring sections of one colour. */
export function buildDocument(json: BlockNode, schema: Schema, text?: string): Node {
  const prepared = prepare(json, schema);
  stampIds(prepared, text);
  separateSectionColors(prepared);
  return checked(prepared, schema);
}
