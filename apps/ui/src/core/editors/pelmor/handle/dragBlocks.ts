import type { Editor } from '@tiptap/core';
import { getSelectedBlockUids } from '../selection/blockMultiSelect';
import { scrollerOf } from '../views/scrollerOf';
import { safeFocusEditor } from './blockActions';
import { dropTargetAt } from './blockPlaces';
import { isWithin, moveBlocks, resolveDragRange } from './moveBlocks';

const DRAG_FROM_PX = 5;
/** Held this near to an edge of the scroller, a block scrolls the document, faster the nearer it is. */
const SCROLL_EDGE_PX = 48;
const MOST_PX_A_FRAME = 24;

interface DragListeners {
  /** `y` is the height of the line that shows where a drop would land; null where it would move nothing. */
  onDrag(y: number | null): void;
  onEnd(wasDrag: boolean): void;
}

/** Follows the mouse from a press on the handle of the block at `pos` until it is released. */
export function dragBlocks(
  editor: Editor,
  pos: number,
  press: MouseEvent,
  { onDrag, onEnd }: DragListeners,
): void {
  const { doc } = editor.state;
  const moved = resolveDragRange(editor.state, pos, [...getSelectedBlockUids(editor.state)]);
  const listening = new AbortController();
  const options = { signal: listening.signal, capture: true };
  let isDrag = false;
  let y = press.clientY;

  const findTarget = () => {
    // The positions are those of the document at the press; a reload may have replaced it.
    if (!isDrag || editor.isDestroyed || editor.state.doc !== doc) return null;
    const target = dropTargetAt(editor.view, y);
    return isWithin(moved, target.pos) ? null : target;
  };
  const show = () => isDrag && onDrag(findTarget()?.y ?? null);
  const scroller = scrollerOf(editor.view);
  const scrollAtEdge = () => {
    if (listening.signal.aborted || !scroller) return;
    const { top, bottom } = scroller.getBoundingClientRect();
    const beyond = Math.min(0, y - top - SCROLL_EDGE_PX) + Math.max(0, y - bottom + SCROLL_EDGE_PX);
    scroller.scrollTop += Math.max(-MOST_PX_A_FRAME, Math.min(MOST_PX_A_FRAME, beyond / 3));
    requestAnimationFrame(scrollAtEdge);
  };
  const move = ({ clientX, clientY }: MouseEvent) => {
    y = clientY;
    if (!isDrag && Math.hypot(clientX - press.clientX, y - press.clientY) > DRAG_FROM_PX) {
      isDrag = true;
      document.dispatchEvent(new Event('pelmor:block-drag-start'));
      scrollAtEdge();
    }
    show();
  };
  const release = () => {
    listening.abort();
    const target = findTarget();
    if (target) {
      const { tr } = editor.state;
      safeFocusEditor(editor, tr, moveBlocks(tr, moved, target.pos) + 1);
    }
    onEnd(isDrag);
    document.dispatchEvent(new Event('pelmor:block-drag-end'));
  };
  window.addEventListener('pointermove', move, options);
  window.addEventListener('scroll', show, options);
  window.addEventListener('pointerup', release, options);
}
