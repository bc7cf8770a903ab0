import { CellSelection } from '@tiptap/pm/tables';
import type { EditorView } from '@tiptap/pm/view';
import { BlockGap } from '../selection/BlockGap';
import { topLevelBlocks } from './moveBlocks';

export function rectangleOf(view: EditorView, pos: number): DOMRect | undefined {
  const dom = view.nodeDOM(pos);
  return dom instanceof Element ? dom.getBoundingClientRect() : undefined;
}

/** The first top-level block whose rectangle passes a test that all later ones pass too. It measures only a few. */
function firstBlock(view: EditorView, passes: (rectangle: DOMRect) => boolean): number | undefined {
  const blocks = topLevelBlocks(view.state.doc);
  let [low, high] = [0, blocks.length];
  while (low < high) {
    const middle = (low + high) >> 1;
    const rectangle = rectangleOf(view, blocks[middle]?.pos ?? 0);
    if (rectangle && passes(rectangle)) high = middle;
    else low = middle + 1;
  }
  return blocks[low]?.pos;
}

export const blockAtHeight = (view: EditorView, y: number): number | undefined =>
  firstBlock(view, ({ bottom }) => bottom >= y);

/** Where a drop at this height inserts, and the height of the line that shows it. */
export function dropTargetAt(view: EditorView, y: number): { pos: number; y: number } {
  const { content, lastChild } = view.state.doc;
  const pos = firstBlock(view, ({ top, height }) => top + height / 2 >= y);
  if (pos !== undefined) return { pos, y: (rectangleOf(view, pos)?.top ?? y) - 4 };
  return {
    pos: content.size,
    y: (rectangleOf(view, content.size - (lastChild?.nodeSize ?? 0))?.bottom ?? y) + 4,
  };
}

/** The top-level block with the cursor, or with the field or code editor that has the focus. */
export function blockAtCursor(view: EditorView): number {
  const { doc, selection } = view.state;
  const focused = document.activeElement;
  if (focused !== view.dom && view.dom.contains(focused)) {
    const holder = topLevelBlocks(doc).find(({ pos }) => view.nodeDOM(pos)?.contains(focused));
    if (holder) return holder.pos;
  }
  const $pos = selection instanceof CellSelection ? selection.$anchorCell : selection.$from;
  // Between two blocks, the cursor belongs to the upper one.
  const index = $pos.index(0) - (selection instanceof BlockGap ? 1 : 0);
  return $pos.posAtIndex(Math.max(index, 0), 0);
}
