import { diffSequences, meaningOf } from '@pelmor/document';
import type { Node } from '@tiptap/pm/model';
import type { EditorView } from '@tiptap/pm/view';
import { scrollerOf } from '../views/scrollerOf';

// The height of a far block is a guess until it has been laid out, so pixels don't bring a place back. A place is the
// index of the topmost block that shows, plus the share of it that is scrolled out.

function rectOf(view: EditorView, index: number): DOMRect | undefined {
  const { doc } = view.state;
  const dom = view.nodeDOM(doc.resolve(0).posAtIndex(Math.min(index, doc.childCount - 1)));
  return dom instanceof Element ? dom.getBoundingClientRect() : undefined;
}

/** Nothing while the document is hidden. */
export function readScrollPlace(view: EditorView): number | undefined {
  const scroller = scrollerOf(view);
  if (!scroller?.clientHeight) return undefined;
  if (scroller.scrollTop === 0) return 0;
  const { top } = scroller.getBoundingClientRect();
  let [low, high] = [0, view.state.doc.childCount - 1];
  while (low < high) {
    const middle = Math.ceil((low + high) / 2);
    if ((rectOf(view, middle)?.top ?? 0) <= top) low = middle;
    else high = middle - 1;
  }
  const rect = rectOf(view, low);
  return low + (rect?.height ? Math.max(0, Math.min(0.999, (top - rect.top) / rect.height)) : 0);
}

const MOST_FRAMES = 30;
const STILL_FRAMES = 4;
const USER_EVENTS = ['wheel', 'touchmove', 'keydown', 'mousedown'];
const holding = new WeakMap<EditorView, AbortController>();

/** Scrolls by `distance` again and again, until the blocks that this brings near have their heights. */
export function scrollUntilStill(view: EditorView, distance: (scroller: DOMRect) => number): void {
  const scroller = scrollerOf(view);
  if (!scroller) return;
  holding.get(view)?.abort();
  const held = new AbortController();
  holding.set(view, held);
  const options = { capture: true, passive: true, signal: held.signal };
  for (const name of USER_EVENTS) window.addEventListener(name, () => held.abort(), options);
  const { selection } = view.state;
  const step = (frame: number, still: number) => {
    const isOver = view.isDestroyed || frame > MOST_FRAMES || still > STILL_FRAMES;
    // Whoever moves the cursor scrolls to it.
    if (held.signal.aborted || isOver || !view.state.selection.eq(selection)) return held.abort();
    const before = scroller.scrollTop;
    scroller.scrollTop += distance(scroller.getBoundingClientRect());
    const isStill = Math.abs(scroller.scrollTop - before) < 1;
    requestAnimationFrame(() => step(frame + 1, isStill ? still + 1 : 0));
  };
  step(0, 0);
}

export function scrollToPlace(view: EditorView, place: number): void {
  scrollUntilStill(view, ({ top }) => {
    if (place === 0) return -(scrollerOf(view)?.scrollTop ?? 0);
    const rect = rectOf(view, Math.floor(place));
    return rect ? rect.top + rect.height * (place % 1) - top : 0;
  });
}

const COMPARING_MS = 200;
const sayingsOf = ({ children }: Node): string[] => children.map((block) => meaningOf(block.toJSON()));

/**
 * Changes the document below its reader: what shows stays where it is. Ids don't tell where that has come to stand, since a text
 * without them gives alike blocks the ids of their neighbours.
 */
export function changeBelowReader<Result>(view: EditorView, change: () => Result): Result {
  const place = readScrollPlace(view);
  const frame = scrollerOf(view)?.getBoundingClientRect();
  if (!place || !frame) return change();
  const { doc, selection } = view.state;
  // Who works in another window only reads here. The cursor may stand in a block's code.
  const hadFocus = view.dom.contains(document.activeElement) && document.hasFocus();
  const blocks: { index: number; top: number }[] = [];
  for (let index = Math.floor(place); index < doc.childCount; index += 1) {
    const top = (rectOf(view, index)?.top ?? frame.bottom) - frame.top;
    if (top >= frame.height) break;
    blocks.push({ index, top });
  }
  const result = change();
  if (view.state.doc === doc) return result;

  const stretches = diffSequences(sayingsOf(doc), sayingsOf(view.state.doc), { timeout: COMPARING_MS });
  const stretchOf = ({ index }: { index: number }) =>
    stretches.find(({ base, baseCount }) => index >= base && index < base + baseCount);
  const kept = blocks.filter((block) => !stretchOf(block)?.isChanged);
  // What is added below the topmost line, or below the cursor, shows.
  const cursor = hadFocus ? selection.$from.index(0) : -1;
  const held = kept.find(({ index }) => index === cursor) ?? kept[0] ?? blocks[0];
  const stretch = held && stretchOf(held);
  if (!stretch) return result;
  const offset = Math.min(held.index - stretch.base, stretch.compareCount);
  const top = offset < stretch.compareCount ? held.top : 0;
  scrollUntilStill(view, (scroller) => {
    const rect = rectOf(view, stretch.compare + offset);
    return rect ? rect.top - scroller.top - top : 0;
  });
  return result;
}

const MARGIN = 48;

/** Scrolls no further than it takes to show the cursor. */
export function scrollToCursor(view: EditorView): void {
  scrollUntilStill(view, ({ top, bottom }) => {
    const cursor = view.coordsAtPos(view.state.selection.from);
    return Math.min(cursor.top - top - MARGIN, Math.max(0, cursor.bottom - bottom + MARGIN));
  });
}
