import type { Node, ResolvedPos } from '@tiptap/pm/model';
import { Selection } from '@tiptap/pm/state';
import { pasteOrchestrator } from '../paste/pasteOrchestrator';

/** The innermost node around a position that matches, with the range of its content. */
export function findAncestor(
  $pos: ResolvedPos,
  matches: (node: Node) => boolean,
): { node: Node; depth: number; start: number; end: number } | undefined {
  for (let depth = $pos.depth; depth > 0; depth--) {
    const node = $pos.node(depth);
    if (matches(node)) return { node, depth, start: $pos.start(depth), end: $pos.end(depth) };
  }
  return undefined;
}

export const isCell = ({ type }: Node): boolean => type.name === 'tableCell' || type.name === 'tableHeader';

export const isOwned = ({ type }: Node): boolean => pasteOrchestrator.isRegisteredBlockType(type.name);

/** Whether a position lies in a cell or in a plugin's block, where text is data and never markdown. */
export const isInLiteralBlock = ($pos: ResolvedPos): boolean =>
  findAncestor($pos, (node) => isCell(node) || isOwned(node)) !== undefined;

/** Whether the block at a position holds text of the document itself, as a heading or a list does. */
export function isProse(doc: Node, pos: number): boolean {
  const text = Selection.findFrom(doc.resolve(pos), 1, true);
  const end = pos + (doc.nodeAt(pos)?.nodeSize ?? 0);
  return text !== null && text.from < end && !isInLiteralBlock(text.$from);
}
