import type { PelmBlock } from '@pelmor/contract';
import { valueToText } from '../capture/valueToText';

export function childrenOf(node: PelmBlock | undefined): PelmBlock[] {
  return Array.isArray(node?.content) ? node.content : [];
}

/** The first direct child of a type. */
export function findNode(node: PelmBlock | undefined, type: string): PelmBlock | undefined {
  return childrenOf(node).find((child) => child.type === type);
}

export function findNodes(node: PelmBlock | undefined, type: string): PelmBlock[] {
  return childrenOf(node).filter((child) => child.type === type);
}

/** All text inside a node, trimmed. */
export function textOf(node: PelmBlock | undefined): string {
  return rawText(node).trim();
}

/** A text attribute, or the empty text; a record that was written in the text's place is its JSON. */
export function textAttribute(node: PelmBlock | undefined, name: string): string {
  const value = node?.attrs?.[name];
  return value === undefined || value === null ? '' : valueToText(value);
}

/** The path of the file that a cell or block holds: as a file link, or in its own `file` attribute. */
export function attachedFile(cell: PelmBlock | undefined): string {
  const link = childrenOf(cell)
    .flatMap((paragraph) => [paragraph, ...childrenOf(paragraph)])
    .find((node) => node.type === 'fileLink');
  return textAttribute(link, 'filePath') || textAttribute(cell, 'file');
}

function rawText(node: PelmBlock | undefined): string {
  if (!node) return '';
  if (node.type === 'hardBreak') return '\n';
  if (typeof node.content === 'string') return node.content;
  // The paragraphs of a cell are its lines, as in a saved document.
  const children = childrenOf(node);
  const separator = children.some(({ type }) => type === 'paragraph') ? '\n' : '';
  return node.text ?? children.map(rawText).join(separator);
}
