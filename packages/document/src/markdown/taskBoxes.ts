import type { Nodes, Paragraph } from 'mdast';

// The editor has no node for a task: "[x]" as plain text at the start of an item is its box.
const box = /^\[[ xX]\](?=[ \t\n])/;

function readBox({ children, position }: Paragraph, text: string): void {
  const [first] = children;
  const start = position?.start.offset ?? 0;
  const written = box.exec(text.slice(start, start + 4))?.[0];
  // A definition named "x" makes no link of a box.
  if (written && first?.type === 'linkReference') children[0] = { type: 'text', value: written };
  const escaped = !written && first?.type === 'text' ? box.exec(first.value)?.[0] : undefined;
  if (!escaped || first?.type !== 'text') return;
  // What only looks like a box keeps its backslash, as source text.
  const rest = first.value.slice(escaped.length);
  children.splice(0, 1, { type: 'html', value: `\\${escaped}` }, { type: 'text', value: rest });
}

/** Makes the boxes of a syntax tree plain text, and nothing else. */
export function readTaskBoxes(node: Nodes, text: string): void {
  if (!('children' in node) || node.type === 'paragraph' || node.type === 'table') return;
  if (node.type === 'listItem' && node.children[0]?.type === 'paragraph') readBox(node.children[0], text);
  for (const child of node.children) readTaskBoxes(child, text);
}

/** Keeps the writer from escaping the box that an item's first paragraph begins with. */
export function writeTaskBox({ children }: Paragraph): void {
  const [first] = children;
  if (first?.type !== 'text') return;
  const found = box.exec(children.length === 1 ? `${first.value} ` : first.value)?.[0];
  if (!found) return;
  const rest = first.value.slice(found.length);
  children.splice(0, 1, { type: 'html', value: found }, { type: 'text', value: rest });
}
