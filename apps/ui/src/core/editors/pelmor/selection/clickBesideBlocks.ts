import type { ResolvedPos } from '@tiptap/pm/model';
import { Selection, TextSelection } from '@tiptap/pm/state';
import type { EditorView } from '@tiptap/pm/view';
import { dropTargetAt } from '../handle/blockPlaces';
import { cursorBetween } from './BlockGap';
import { isInLiteralBlock } from './findAncestor';

const isInProse = ($pos: ResolvedPos): boolean => $pos.parent.inlineContent && !isInLiteralBlock($pos);

/**
 * A press on no block puts the cursor into the text at its height, or between blocks. The browser would leave it where it
 * was, or go into the method of another request.
 */
export function clickBesideBlocks(view: EditorView, event: MouseEvent): void {
  const target = event.target as Element;
  const isOnScrollbar = event.offsetX >= target.clientWidth;
  if (event.button !== 0 || !view.editable || !target.contains(view.dom) || isOnScrollbar) return;
  const { doc, tr } = view.state;
  const $gap = doc.resolve(dropTargetAt(view, event.clientY).pos);
  const beside = ([-1, 1] as const).map((side) => Selection.findFrom($gap, side));
  // Between two texts, the press may begin a selection.
  if (target === view.dom && beside.every((found) => found && isInProse(found.$from))) return;
  const { left, right } = view.dom.getBoundingClientRect();
  const x = Math.max(left, Math.min(event.clientX, right - 1));
  const $place = doc.resolve(view.posAtCoords({ left: x, top: event.clientY })?.pos ?? 0);
  event.preventDefault();
  view.focus();
  view.dispatch(
    tr.setSelection(isInProse($place) ? new TextSelection($place) : cursorBetween(doc, $gap.pos)),
  );
}
