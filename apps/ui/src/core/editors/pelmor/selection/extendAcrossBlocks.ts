import { Selection, TextSelection } from '@tiptap/pm/state';
import type { EditorView } from '@tiptap/pm/view';
import { isInLiteralBlock } from './findAncestor';
import type { Direction } from './moveToNextStop';

/** For Shift with an arrow key: the browser's selection stops at code and tables, so take such blocks in whole. */
export function extendAcrossBlocks(view: EditorView, side: 'up' | 'down' | 'left' | 'right'): boolean {
  const { doc, tr, selection } = view.state;
  const { $head, $anchor } = selection;
  if (!(selection instanceof TextSelection) || isInLiteralBlock($head)) return false;
  const direction: Direction = side === 'up' || side === 'left' ? -1 : 1;
  const edge = direction < 0 ? $head.start() : $head.end();
  const isOnEdgeLine = () => {
    const [head, last] = [view.coordsAtPos($head.pos), view.coordsAtPos(edge)];
    return head.top < last.bottom && last.top < head.bottom;
  };
  if ($head.pos !== edge && (side === 'left' || side === 'right' || !isOnEdgeLine())) return false;

  const $beyond = doc.resolve(edge + direction);
  const next = Selection.findFrom($beyond, direction);
  if (next instanceof TextSelection && !isInLiteralBlock(next.$head)) return false;
  let prose = Selection.findFrom($beyond, direction, true);
  while (prose && isInLiteralBlock(prose.$head)) {
    const outside = direction < 0 ? prose.$head.before(1) : prose.$head.after(1);
    prose = Selection.findFrom(doc.resolve(outside), direction, true);
  }
  if (prose) view.dispatch(tr.setSelection(new TextSelection($anchor, prose.$head)).scrollIntoView());
  return Boolean(prose);
}
