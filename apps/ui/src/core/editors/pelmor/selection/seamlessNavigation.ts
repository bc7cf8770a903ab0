import { Extension } from '@tiptap/core';
import type { ResolvedPos } from '@tiptap/pm/model';
import { NodeSelection, Plugin, PluginKey, Selection, TextSelection } from '@tiptap/pm/state';
import type { EditorProps, EditorView } from '@tiptap/pm/view';
import { blockAtHeight, rectangleOf } from '../handle/blockPlaces';
import { scrollToCursor } from '../tab/scrollPlace';
import { findTableCursor } from '../tables/tableCursor';
import { scrollerOf } from '../views/scrollerOf';
import { BlockGap, cursorAtBlock, isOutsideText } from './BlockGap';
import { extendAcrossBlocks } from './extendAcrossBlocks';
import { isInLiteralBlock } from './findAncestor';
import { type Direction, enterCode, moveToNextStop } from './moveToNextStop';

/** No hand is still. It is less than the narrowest letter, which can be selected. */
const SLIP_PX = 2;

const edgeOf = ($pos: ResolvedPos, direction: Direction, depth = $pos.depth): number =>
  direction < 0 ? $pos.before(depth) : $pos.after(depth);

const beyond = ($pos: ResolvedPos, direction: Direction): Selection | null =>
  Selection.findFrom($pos.doc.resolve(edgeOf($pos, direction)), direction);

/** Texts of one block can stand side by side, as a request's method and address do. */
function isOnSameLine(view: EditorView, $one: ResolvedPos, $other: ResolvedPos): boolean {
  if ($one.index(0) !== $other.index(0)) return false;
  const [one, other] = [view.coordsAtPos($one.pos), view.coordsAtPos($other.pos)];
  return one.top < other.bottom && other.top < one.bottom;
}

function moveVertically(view: EditorView, direction: Direction): boolean {
  const { selection, tr } = view.state;
  const edge = direction < 0 ? selection.from : selection.to;
  if (isOutsideText(selection)) return moveToNextStop(view, edge, direction);
  if (!(selection instanceof TextSelection)) return false;
  // Tab selects what a cell holds. From there, the browser would go into another column.
  if (!selection.empty && isInLiteralBlock(selection.$head)) {
    view.dispatch(tr.setSelection(TextSelection.create(tr.doc, edge)));
    return moveVertically(view, direction);
  }
  if (!selection.$cursor) return false;
  if (!view.endOfTextblock(direction < 0 ? 'up' : 'down')) return false;
  let $last = selection.$cursor;
  let next = beyond($last, direction);

  const table = findTableCursor($last);
  if (table) {
    const isEdgeRow = $last.index(table.depth) === (direction < 0 ? 0 : table.table.childCount - 1);
    const cell = table.depth + 2;
    const staysInCell = next && next.from >= $last.start(cell) && next.to <= $last.end(cell);
    if (staysInCell) return next instanceof NodeSelection && enterCode(view, next, direction);
    return isEdgeRow && moveToNextStop(view, edgeOf($last, direction, table.depth), direction, table.column);
  }
  const isLiteral = isInLiteralBlock($last);
  while (isLiteral && next instanceof TextSelection && isOnSameLine(view, selection.$cursor, next.$from)) {
    $last = next.$from;
    next = beyond($last, direction);
  }
  // From prose to prose the browser does better: it keeps the cursor's column.
  if (!isLiteral && (!next || (next instanceof TextSelection && !isInLiteralBlock(next.$from)))) return false;
  return moveToNextStop(view, edgeOf($last, direction), direction);
}

/** The framework passes over a block that could have content and has none, such as an authentication without rows. */
function selectEmptyBlock(view: EditorView, direction: Direction): boolean {
  const { doc, tr, selection } = view.state;
  const { $from } = selection;
  if ($from.depth > 0 && beyond($from, direction)?.$from.index(0) === $from.index(0)) return false;
  const index = $from.index(0) + direction;
  const block = doc.maybeChild(index);
  if (!block || block.isAtom || block.isTextblock || block.childCount > 0) return false;
  view.dispatch(tr.setSelection(NodeSelection.create(doc, $from.posAtIndex(index, 0))).scrollIntoView());
  return true;
}

/** Between two blocks, the browser would scroll from a distant text. */
function scrollPage(view: EditorView, direction: Direction): boolean {
  const scroller = scrollerOf(view);
  if (!scroller || !(view.state.selection instanceof BlockGap)) return false;
  // As the browser does, which leaves some lines to read on from.
  scroller.scrollTop += direction * scroller.clientHeight * 0.875;
  return true;
}

function turnPage(view: EditorView, direction: Direction): boolean {
  const { doc, tr } = view.state;
  const scroller = scrollerOf(view);
  if (!scroller || !scrollPage(view, direction)) return false;
  const { top, bottom } = scroller.getBoundingClientRect();
  const start = blockAtHeight(view, direction < 0 ? top : bottom) ?? doc.content.size;
  const isCut = (rectangleOf(view, start)?.top ?? top) < top;
  view.dispatch(
    tr.setSelection(BlockGap.at(doc, isCut ? start + (doc.nodeAt(start)?.nodeSize ?? 0) : start)),
  );
  return true;
}

/** Left and right select a block that has no text, so that it can be copied or deleted; code they enter. */
function moveHorizontally(view: EditorView, direction: Direction): boolean {
  const { selection } = view.state;
  const { $from, empty } = selection;
  if (selection instanceof BlockGap) return moveVertically(view, direction);
  if ($from.depth === 0) return selection instanceof NodeSelection && selectEmptyBlock(view, direction);
  if (!empty || $from.parentOffset !== (direction < 0 ? 0 : $from.parent.content.size)) return false;
  return selectEmptyBlock(view, direction) || enterCode(view, beyond($from, direction), direction);
}

/**
 * The browser finds neither end where a block without text stands there. The last text may be a request's address: the
 * end of the document is below its last block.
 */
function jump(view: EditorView, direction: Direction): boolean {
  const { doc, tr } = view.state;
  const end = direction < 0 ? 0 : doc.content.size;
  const text = Selection.findFrom(doc.resolve(end), -direction, true);
  const isLast = text?.$from.index(0) === doc.childCount - 1 && !isInLiteralBlock(text.$from);
  if (direction > 0 && !isLast) return moveToNextStop(view, end, direction);
  if (!text) return false;
  view.dispatch(tr.setSelection(text));
  scrollToCursor(view);
  return true;
}

function extendToEnd(view: EditorView, direction: Direction): boolean {
  const { doc, tr, selection } = view.state;
  const $end = doc.resolve(direction < 0 ? 0 : doc.content.size);
  view.dispatch(tr.setSelection(TextSelection.between(selection.$anchor, $end)).scrollIntoView());
  return true;
}

/**
 * After a click on a part of a block that has no text, such as its header or a notice, the browser leaves the cursor elsewhere,
 * even in another section.
 */
function enterPressedBlock(view: EditorView, pressed: Element): boolean {
  const part = pressed.closest('.pelmor-block-header, .pelmor-block-body, .pelmor-block-notice');
  if (!part?.isConnected) return false;
  const { doc, tr, selection } = view.state;
  // Its beginning for a part above the block's text, and its end for one below.
  const $edge = doc.resolve(view.posAtDOM(part, 0));
  if ($edge.depth !== 1) return false;
  const [start, end] = [$edge.before(), $edge.after()];
  if (selection.from > start && selection.to < end) return false;
  const text = $edge.parent.attrs.importedFrom
    ? null
    : Selection.findFrom($edge, $edge.parentOffset > 0 ? -1 : 1, true);
  const isInside = text && text.from > start && text.from < end;
  view.focus();
  view.dispatch(tr.setSelection(isInside ? text : NodeSelection.create(doc, start)).scrollIntoView());
  return true;
}

/** Carries the cursor across blocks that have no text, into the same column of the next table, and into code. */
export const seamlessNavigation = Extension.create({
  name: 'seamlessNavigation',
  // Before the keys of tables, which know nothing of what lies beyond them.
  priority: 101,
  addKeyboardShortcuts() {
    const bind = (move: typeof jump, direction: Direction) => () =>
      this.editor.isEditable && move(this.editor.view, direction);
    return {
      ArrowUp: bind(moveVertically, -1),
      ArrowDown: bind(moveVertically, 1),
      ArrowLeft: bind(moveHorizontally, -1),
      ArrowRight: bind(moveHorizontally, 1),
      PageUp: bind(turnPage, -1),
      PageDown: bind(turnPage, 1),
      // A text may begin with a space: the cursor stays.
      'Shift-Space': bind(scrollPage, -1),
      Space: bind(scrollPage, 1),
      'Mod-Home': bind(jump, -1),
      'Mod-End': bind(jump, 1),
      'Shift-Mod-Home': bind(extendToEnd, -1),
      'Shift-Mod-End': bind(extendToEnd, 1),
      'Shift-ArrowUp': ({ editor }) => extendAcrossBlocks(editor.view, 'up'),
      'Shift-ArrowDown': ({ editor }) => extendAcrossBlocks(editor.view, 'down'),
      'Shift-ArrowLeft': ({ editor }) => extendAcrossBlocks(editor.view, 'left'),
      'Shift-ArrowRight': ({ editor }) => extendAcrossBlocks(editor.view, 'right'),
    };
  },
  addProseMirrorPlugins() {
    let press: MouseEvent | null = null;
    let isDrag = false;
    let wasSelected = false;
    const props: EditorProps = {
      // What is pressed must stay below the mouse: its release would be a click elsewhere.
      handleScrollToSelection: (view) => !isDrag && view.dom.matches(':active'),
      handleClickOn(view, _pos, node, nodePos, _event, isDirect) {
        if (!view.editable || !node.isBlock) return false;
        const pressed = press?.target as Element | undefined;
        if (pressed && enterPressedBlock(view, pressed)) return true;
        if (!node.isAtom || !isDirect) return false;
        const { doc, tr } = view.state;
        // A notice stands below the code.
        const direction = pressed?.closest('.pelmor-block-notice') ? -1 : 1;
        if (enterCode(view, NodeSelection.create(doc, nodePos), direction)) return true;
        view.focus();
        view.dispatch(tr.setSelection(cursorAtBlock(doc, nodePos)));
        return true;
      },
    };
    // A press at the editor's edge may slip out of it.
    const view = (shown: EditorView) => {
      const { dom } = shown;
      const listening = new AbortController();
      const { signal } = listening;
      const begin = (event: MouseEvent) => {
        // The documents behind listen, too: a press elsewhere ends theirs.
        press = dom.contains(event.target as Node) ? event : null;
        isDrag = false;
        // The browser would drag selected cells, which tears their table apart.
        const cell = event.button === 0 && (event.target as Element).closest('.selectedCell');
        if (cell) getSelection()?.collapse(cell);
        // With Shift, the press changes the selection, and drags nothing.
        wasSelected = !event.shiftKey && !getSelection()?.isCollapsed;
      };
      const follow = (event: MouseEvent) => {
        if (!press || event.buttons === 0) return;
        if (!isDrag) {
          const [x, y] = [event.screenX - press.screenX, event.screenY - press.screenY];
          isDrag = Math.max(Math.abs(x), Math.abs(y)) > SLIP_PX;
          // The framework would select what the mouse slips over, and the next letter would replace it. Where the browser
          // begins to drag what is selected, another selection would crash the page.
          if (!isDrag || (wasSelected && !getSelection()?.isCollapsed)) return event.stopPropagation();
        }
        const { top = 0, bottom = 0 } = scrollerOf(shown)?.getBoundingClientRect() ?? {};
        const { clientX, clientY, buttons } = event;
        const isBeside = !dom.contains(event.target as Node) && clientY > top && clientY < bottom;
        if (!isBeside || (press.target as Element).closest('.cm-editor')) return;
        // The document's margins lie under the panels beside it, where the framework would find a distant text.
        event.stopPropagation();
        const { left = 0, right = 0 } = dom.closest('.pelmor-column')?.getBoundingClientRect() ?? {};
        const nearest = Math.min(Math.max(clientX, left), right);
        document.dispatchEvent(new MouseEvent('mousemove', { clientX: nearest, clientY, buttons }));
      };
      const release = (event: MouseEvent) => {
        if (press && !isDrag && !dom.contains(event.target as Node))
          press.target?.dispatchEvent(new MouseEvent('mouseup', event));
      };
      document.body.addEventListener('pointerdown', begin, { capture: true, signal });
      // Of a mouse outside the window, the body hears nothing.
      document.documentElement.addEventListener('mousemove', follow, { signal });
      document.body.addEventListener('mouseup', release, { signal });
      return { destroy: () => listening.abort() };
    };
    return [new Plugin({ key: new PluginKey('seamlessNavigation'), props, view })];
  },
});
