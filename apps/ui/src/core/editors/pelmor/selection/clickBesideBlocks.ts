import { Extension } from '@tiptap/core';
import type { Slice } from '@tiptap/pm/model';
import { Plugin, PluginKey, Selection, TextSelection } from '@tiptap/pm/state';
import type { EditorView } from '@tiptap/pm/view';
import { ensureCodeEditor, focusSelection, isCodeEditorBlock } from '../code/codeEditors';
import { blockAtCursor, blockAtHeight, rectangleOf } from '../handle/blockPlaces';
import { CONTROLS } from '../views/blockView';
import { BlockGap, cursorAtBlock, cursorBetween } from './BlockGap';
import { isProse } from './findAncestor';

const titlesOf = ({ target }: Event) => (target as Element).closest('[data-request-table-labels]');
const previewOf = ({ target }: Event) => (target as Element).closest('.pelmor-preview');

/**
 * Into the block at `start`, to the end of what stands at that height, or below the pressed column title. If the block takes no
 * text, the cursor goes below it, or above if only its beginning is in view.
 */
function enterBlock(view: EditorView, start: number, box: DOMRect, event: MouseEvent): void {
  const { doc, tr } = view.state;
  const { clientX: x, clientY: y } = event;
  const titles = titlesOf(event)?.getBoundingClientRect();
  // Some pixels in: the outermost may show the table's border, where the last row would be found.
  const found = view.posAtCoords(
    titles ? { left: x, top: titles.bottom + 1 } : { left: box.right - 4, top: y },
  );
  const touched = Math.max(start, found?.inside ?? start);
  const node = doc.nodeAt(touched);
  const code = node && isCodeEditorBlock(node) && ensureCodeEditor(view, touched);
  if (code) {
    code.focus();
    code.dispatch({ selection: { anchor: code.posAtCoords({ x, y }, false) } });
    return;
  }

  const $pos = doc.resolve(found?.pos ?? start);
  const text = Selection.near($pos, $pos.parentOffset > 0 ? -1 : 1);
  const isInBlock = text instanceof TextSelection && text.$from.before(1) === start;
  const takesText = isInBlock && !doc.nodeAt(start)?.attrs.importedFrom;
  view.focus();
  const isAbove = box.top > 0 && box.bottom > innerHeight;
  view.dispatch(tr.setSelection(takesText ? text : cursorAtBlock(doc, start, isAbove)));
}

function press(view: EditorView, event: MouseEvent): boolean {
  // The preview's own view lets through what may begin to drag. Here, that would select the whole link.
  if (view.editable && previewOf(event)) return true;
  // A block's frame is too thin for a place of its own.
  const isBeside = event.target === view.dom || (event.target as Element).matches('.pelmor-block');
  if (event.button === 2) {
    if (!isBeside) return false;
    // It is about what is selected. The browser would move the cursor, and a paste would go into a request.
    event.preventDefault();
    if (!view.dom.contains(document.activeElement)) view.focus();
    return true;
  }
  const start =
    view.editable && (isBeside || titlesOf(event)) ? blockAtHeight(view, event.clientY) : undefined;
  const box = start !== undefined && rectangleOf(view, start);
  // Beside a text the browser does the same, and begins a selection.
  if (!box || event.clientY < box.top || isProse(view.state.doc, start)) return false;
  event.preventDefault();
  enterBlock(view, start, box, event);
  return true;
}

/** Cursors set by a click into a linked file. Whoever does more than read gets another. */
const reading = new WeakSet<Selection>();

/**
 * A linked file shows a document of its own, in which a press selects text to copy. What is typed or pasted then goes below
 * it.
 */
function goBelowLinkedFile(view: EditorView, event: PointerEvent): void {
  const { target, button, clientY } = event;
  const preview = view.editable && previewOf(event);
  if (!preview || preview.contains((target as Element).closest(CONTROLS))) return;
  // These keys mark whole blocks.
  if (event.shiftKey || event.ctrlKey || event.metaKey) return;
  // A right click is about what is selected.
  if (button > 0 && !getSelection()?.isCollapsed) return;
  const { doc, tr } = view.state;
  const cursor = cursorAtBlock(doc, blockAtHeight(view, clientY) ?? 0);
  reading.add(cursor);
  view.focus();
  view.dispatch(tr.setSelection(cursor));
}

/**
 * The cursor may be far below what is read: from there, these keys would leave the file. The browser scrolls for them, as in any
 * page, while its own selection is in the file.
 */
function readOn(view: EditorView, event: KeyboardEvent): boolean {
  const { key, shiftKey, ctrlKey, metaKey, altKey } = event;
  if (!reading.has(view.state.selection) || !/^(Arrow|Page|Home$|End$)/.test(key)) return false;
  const shown = getSelection();
  // The browser extends what is selected in the file.
  if (shiftKey) return !shown?.isCollapsed;
  if (ctrlKey || metaKey || altKey) return false;
  const preview = (view.nodeDOM(blockAtCursor(view)) as Element).querySelector('.pelmor-preview');
  // The editor puts its own selection back whenever it gets the focus.
  if (!preview?.contains(shown?.anchorNode ?? null)) shown?.collapse(preview, 0);
  return true;
}

/** Takes over a name that is being typed before anything is measured: it moves what stands below it. */
function endNaming(view: EditorView, { target }: Event): void {
  const field = document.querySelector<HTMLElement>('[data-commits-on-blur]:focus');
  if (!field || field === target) return;
  field.blur();
  // A button takes no focus, and must not move under the click.
  focusSelection(view, false);
}

/** Whoever drags a selected text into the margin wants to select more. Moved there, it would go to the end of a line. */
function isTextMovedBeside(
  view: EditorView,
  { clientX, clientY }: MouseEvent,
  slice: Slice,
  isMoved: boolean,
): boolean {
  // Only text is selected while it is dragged: a picture leaves the cursor where it is.
  if (!isMoved || slice.openStart === 0) return false;
  const column = rectangleOf(view, blockAtHeight(view, clientY) ?? 0);
  return column !== undefined && (clientX < column.left || clientX > column.right);
}

/** On X11, a wheel pressed while scrolling beside the text would paste into a request. */
function keepPasteOut(view: EditorView, event: MouseEvent): void {
  if (event.button === 1 && event.target === view.dom) event.preventDefault();
}

/**
 * A press beside a block goes into it at that height, and one between two blocks goes between them. The browser knows only
 * texts, and would go to a distant one.
 */
export const clickBesideBlocks = Extension.create({
  name: 'clickBesideBlocks',
  addProseMirrorPlugins: () => [
    new Plugin({
      key: new PluginKey('clickBesideBlocks'),
      props: {
        handleDOMEvents: {
          pointerdown(view, event) {
            endNaming(view, event);
            goBelowLinkedFile(view, event);
          },
          mousedown: press,
          mouseup: keepPasteOut,
          keydown: readOn,
          // Only the window loses the focus. What is selected in the file stays.
          blur: (view) => document.activeElement === view.dom && reading.has(view.state.selection),
        },
        handleDrop: isTextMovedBeside,
        // The nearest text of a place between two blocks may be far away. Up to the text above a request, a selection would hold
        // the request's edge, which typing would delete.
        createSelectionBetween: (_view, $anchor, { doc, pos, depth }) =>
          $anchor.pos === pos && depth === 0 ? BlockGap.at(doc, pos) : null,
        handleClick(view, pos, event) {
          const { doc, tr } = view.state;
          // With Shift, it has selected up to there.
          if (event.shiftKey || doc.resolve(pos).depth > 0) return false;
          view.dispatch(tr.setSelection(cursorBetween(doc, pos)));
          return true;
        },
      },
    }),
  ],
});
