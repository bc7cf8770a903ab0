import type { BlockNode, DocumentMark } from '@pelmor/contract';
import { normalizeProjectPath } from '../links/projectPath';
import { coreMarkTypes, coreNodeTypes } from '../schema/coreSchema';
import type { AttributeSpec, MarkTypeSpec, NodeTypeSpec } from '../schema/DocumentSchema';

type Specs = Readonly<Record<string, { attrs?: { readonly [name: string]: AttributeSpec } | undefined }>>;

const nodeTypes: Readonly<Record<string, NodeTypeSpec>> = coreNodeTypes;
const markTypes: Readonly<Record<string, MarkTypeSpec>> = coreMarkTypes;

function setAttributes(type: string, attrs: Record<string, unknown> = {}, specs: Specs): object {
  const defaults = specs[type]?.attrs ?? {};
  const entries = Object.entries(attrs).filter(
    ([name, value]) =>
      name !== 'uid' && value !== null && value !== undefined && value !== (defaults[name]?.default ?? null),
  );
  return Object.fromEntries(entries.sort(([one], [other]) => (one < other ? -1 : 1)));
}

function markKey({ type, attrs }: DocumentMark): string {
  return JSON.stringify([type, setAttributes(type, attrs, markTypes)]);
}

/** The content of a node without what has no meaning: ids, defaults, the order of marks, where a text is cut. */
export function comparableContent(node: BlockNode): unknown {
  const attrs = { ...node.attrs };
  if (typeof attrs.originalFile === 'string') {
    attrs.originalFile = normalizeProjectPath(attrs.originalFile) ?? attrs.originalFile;
  }
  // Markdown can't tell whether a list of one paragraph is tight.
  if (node.content?.length === 1 && node.content[0]?.content?.length === 1) attrs.tight = undefined;
  const children: { key: string; node: BlockNode }[] = [];
  if (node.type === 'codeBlock') {
    attrs.body = attrs.body || (node.content ?? []).map((child) => child.text ?? '').join('');
    attrs.language = attrs.language || 'plaintext';
  }
  for (const child of node.type === 'codeBlock' ? [] : (node.content ?? [])) {
    const key = child.type === 'text' ? `${(child.marks ?? []).map(markKey).sort()}` : '';
    const last = children.at(-1);
    if (child.type === 'text' && last?.node.type === 'text' && last.key === key) {
      last.node = { ...last.node, text: `${last.node.text}${child.text}` };
    } else children.push({ key, node: child });
  }
  // A line break at the end of a paragraph can't be seen.
  while (children.at(-1)?.node.type === 'hardBreak') children.pop();
  return [
    node.type,
    setAttributes(node.type, attrs, nodeTypes),
    node.text ?? children.map((child) => comparableContent(child.node)),
    node.type === 'hardBreak' ? [] : (node.marks ?? []).map(markKey).sort(),
  ];
}

/** Whether two lists of nodes say the same. */
export function haveSameContent(one: readonly BlockNode[], other: readonly BlockNode[]): boolean {
  return JSON.stringify(one.map(comparableContent)) === JSON.stringify(other.map(comparableContent));
}
