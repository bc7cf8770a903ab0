import type { BlockNode, BlockOwner, DocumentMark } from '@pelmor/contract';
import { normalizeProjectPath } from '../links/projectPath';
import { haveSameContent } from '../markdown/haveSameContent';
import { attributesWrittenWhenSet, emptyAttributes } from '../schema/coreSchema';
import type { AttributeSpec, DocumentSchema } from '../schema/DocumentSchema';
import { isPlaceholderType, UNDECLARED } from '../schema/preservedBlocks';
import { type BlockQuote, writeYaml } from '../yaml/writeYaml';
import { rowsToTableNode, tableToYamlRows } from './tableRows';

type Attributes = Record<string, unknown>;

/** All attributes of a type in the schema's order, then those that only the node has. */
function completeAttributes(
  type: string,
  attrs: Attributes = {},
  specs: { readonly [name: string]: AttributeSpec } = {},
  writesEmpty = false,
): Attributes | undefined {
  const result: Attributes = {};
  const isWritten = (name: string, value: unknown) =>
    Boolean(value || specs[name]?.default) ||
    !(attributesWrittenWhenSet[type]?.includes(name) || (!writesEmpty && emptyAttributes.has(name)));
  for (const name of Object.keys(specs)) {
    if (name === UNDECLARED) continue;
    const value = attrs[name] === undefined ? (specs[name]?.default ?? null) : attrs[name];
    if (isWritten(name, value)) result[name] = value;
  }
  for (const [name, value] of Object.entries(attrs)) {
    if (!(name in specs) && isWritten(name, value)) result[name] = value;
  }
  return Object.keys(result).length > 0 ? result : undefined;
}

function writeMark(mark: DocumentMark): DocumentMark {
  const attrs = completeAttributes(mark.type, mark.attrs);
  return { type: mark.type, ...(attrs ? { attrs } : {}) };
}

/** Links are written in one form; the slash that older documents begin them with is read all the same. */
function withPlainPath(node: BlockNode): BlockNode {
  const path = node.attrs?.originalFile;
  const isLink = node.type === 'linkedBlock' || node.type === 'linkedFile';
  if (!isLink || typeof path !== 'string') return node;
  return { ...node, attrs: { ...node.attrs, originalFile: normalizeProjectPath(path) ?? path } };
}

/** A node with all attributes that its type has. */
export function completeNode(node: BlockNode, schema: DocumentSchema, writesEmpty = false): BlockNode {
  const spec = schema.nodes[node.type]?.spec;
  // What this editor doesn't know is written as it was read.
  if (!spec || isPlaceholderType(schema, node.type)) return node;
  const attrs = completeAttributes(node.type, withPlainPath(node).attrs, spec.attrs, writesEmpty);
  return {
    type: node.type,
    ...(attrs ? { attrs } : {}),
    ...(node.content?.length
      ? { content: node.content.map((child) => completeNode(child, schema, writesEmpty)) }
      : {}),
    ...(node.marks?.length ? { marks: node.marks.map(writeMark) } : {}),
    ...(node.text === undefined ? {} : { text: node.text }),
  };
}

/** Writes a single unmarked text in place of the list that holds it. */
export function collapseTextContent(node: object): object {
  const { content } = node as BlockNode;
  if (!Array.isArray(content)) return node;
  const [only] = content;
  if (content.length === 1 && only?.type === 'text' && !only.marks?.length) {
    return { ...node, content: only.text ?? '' };
  }
  return { ...node, content: content.map(collapseTextContent) };
}

/** Request tables hold plain texts. One in a quote is prose, whose links and columns the rows form may not hold. */
function writeChild(child: BlockNode, parentType: string): object {
  if (child.type !== 'table') return child;
  const rows = tableToYamlRows(child);
  return parentType === 'blockquote' && !haveSameContent([rowsToTableNode(rows)], [child]) ? child : rows;
}

export type PluginStamp = Pick<BlockOwner, 'pluginId' | 'pluginVersion'>;

/** The plugin that a saved block names. A block of a disabled plugin keeps the one that it has. */
export function pluginStamp(
  { type }: BlockNode,
  schema: DocumentSchema,
  owners?: ReadonlyMap<string, BlockOwner>,
): PluginStamp | undefined {
  const owner = isPlaceholderType(schema, type) ? undefined : owners?.get(type);
  return owner && { pluginId: owner.pluginId, pluginVersion: owner.pluginVersion };
}

/** How a block is written in a saved text. It stays so when the block is changed. */
export interface SavedStyle {
  /** Its text spells out the `emptyAttributes`. */
  writesEmpty?: boolean;
  /** The names of its attributes, as they follow each other. */
  order?: readonly string[];
  blockQuote?: BlockQuote | undefined;
}

/** Writes a node as a `pelm` block that ends with a line break. */
export function writeBlock(
  node: BlockNode,
  schema: DocumentSchema,
  owners?: ReadonlyMap<string, BlockOwner>,
  { writesEmpty, order = [], blockQuote }: SavedStyle = {},
): string {
  const complete = completeNode(node, schema, writesEmpty);
  const stamp = pluginStamp(node, schema, owners);
  const stamped = stamp ? { ...complete, attrs: { ...complete.attrs, ...stamp } } : complete;
  const { type, attrs: all, content, ...rest } = stamped;
  const first = order.filter((name) => all && name in all).map((name) => [name, all?.[name]]);
  const attrs = all && { ...Object.fromEntries(first), ...all };
  const children = content?.map((child) => writeChild(child, type));
  const mapping = { type, ...(attrs ? { attrs } : {}), ...(children ? { content: children } : {}), ...rest };
  return `\`\`\`pelm\n---\n${writeYaml(collapseTextContent(mapping), blockQuote)}---\n\`\`\`\n`;
}
