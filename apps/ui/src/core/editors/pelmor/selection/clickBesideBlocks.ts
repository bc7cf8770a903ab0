import { Extension } from '@tiptap/core';
import { Plugin, PluginKey, Selection, TextSelection } from '@tiptap/pm/state';
import type { EditorView } from '@tiptap/pm/view';
import { ensureCodeEditor, isCodeEditorBlock } from '../code/codeEditors';
import { blockAtHeight, gapAtHeight, rectangleOf } from '../handle/blockPlaces';
import { cursorAtBlock, cursorBetween } from './BlockGap';
import { isProse } from './findAncestor';

/** Into the block at `start`, to the end of what stands at that height. A block that takes no text is selected. */
function enterBlock(view: EditorView, start: number, right: number, event: MouseEvent): void {
  const { doc, tr } = view.state;
  const { clientX: x, clientY: y } = event;
  const found = view.posAtCoords({ left: right - 1, top: y });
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
  view.dispatch(tr.setSelection(takesText ? text : cursorAtBlock(doc, start)));
}

function press(view: EditorView, event: MouseEvent): boolean {
  const isBeside = view.editable && event.target === view.dom;
  const start = isBeside ? blockAtHeight(view, event.clientY) : undefined;
  const box = start !== undefined && rectangleOf(view, start);
  // Beside a text the browser does the same, and begins a selection.
  if (!box || event.clientY < box.top || isProse(view.state.doc, start)) return false;
  event.preventDefault();
  enterBlock(view, start, box.right, event);
  return true;
}

/** Between two blocks, the browser has gone into the lower one, which may be a request. */
function click(view: EditorView, event: MouseEvent): void {
  const { doc, tr, selection } = view.state;
  // A key's click on a button has no place.
  const isAtPlace = view.editable && selection.empty && event.detail > 0;
  const gap = isAtPlace ? gapAtHeight(view, event.clientY) : undefined;
  if (gap === undefined || isProse(doc, gap)) return;
  view.focus();
  view.dispatch(tr.setSelection(cursorBetween(doc, gap)));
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
      props: { handleDOMEvents: { mousedown: press, click, mouseup: keepPasteOut } },
    }),
  ],
});
