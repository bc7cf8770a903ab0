import type { Node } from '@tiptap/pm/model';
import type { EditorState, Transaction } from '@tiptap/pm/state';
import { isSeparator } from '../sections/sections';

/** A top-level block, or a run of them. */
export interface BlockRange {
  pos: number;
  size: number;
}

export const endOf = ({ pos, size }: BlockRange): number => pos + size;

export function topLevelBlocks(doc: Node): (BlockRange & { node: Node })[] {
  const blocks: (BlockRange & { node: Node })[] = [];
  doc.forEach((node, pos) => void blocks.push({ node, pos, size: node.nodeSize }));
  return blocks;
}

/**
 * The blocks that a drag from the block at `pos` moves: those that are marked, or that the selection covers, when it is
 * one of them and they lie in one section; else that block alone.
 */
export function resolveDragRange(
  { doc, selection }: EditorState,
  pos: number,
  markedUids: readonly string[],
): BlockRange[] {
  const blocks = topLevelBlocks(doc);
  const marked = blocks.filter(({ node }) => markedUids.includes(node.attrs.uid));
  const isOneRange = !selection.empty && selection.ranges.length === 1;
  const covered = blocks.filter(
    (block) => isOneRange && block.pos < selection.to && endOf(block) > selection.from,
  );
  const movesTogether = (run: BlockRange[]) => {
    const [from, to] = [run[0]?.pos ?? 0, run.at(-1)?.pos ?? 0];
    const crossesSections = blocks.some(
      (block) => block.pos > from && block.pos <= to && isSeparator(block.node),
    );
    return run.length > 1 && run.some((block) => block.pos === pos) && !crossesSections;
  };
  return [marked, covered].find(movesTogether) ?? blocks.filter((block) => block.pos === pos);
}

/** Whether a drop there would leave the blocks where they are. */
export const isWithin = (moved: BlockRange[], target: number): boolean =>
  moved.some(({ pos }) => pos <= target) && moved.some((block) => target <= endOf(block));

/** Moves blocks together to a place outside their span, and gives back where they then start. */
export function moveBlocks(transaction: Transaction, moved: BlockRange[], target: number): number {
  const nodes = moved.flatMap(({ pos }) => transaction.doc.nodeAt(pos) ?? []);
  for (const block of moved.toReversed()) transaction.delete(block.pos, endOf(block));
  const place = transaction.mapping.map(target);
  transaction.insert(place, nodes);
  return place;
}
