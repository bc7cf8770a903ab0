import type { Extension } from '@codemirror/state';
import { EditorView as CodeView } from '@codemirror/view';
import type { Editor } from '@tiptap/core';
import type { Node } from '@tiptap/pm/model';
import { NodeSelection } from '@tiptap/pm/state';
import type { EditorView } from '@tiptap/pm/view';
import { drawBlockNow } from '../views/blockView';

/** What makes the code editor of a `.block-code` element, or gives the one that it has. */
export const codeEditorMakers = new WeakMap<Element, () => CodeView>();

/** What a preview adds to the code editors of its blocks, which its own decorations don't reach. */
export const previewCodeExtensions = new WeakMap<Editor, (block: Node) => Extension>();

/** Whether a block keeps its text in a code editor. */
export const isCodeEditorBlock = (node: Node): boolean =>
  node.content.size === 0 && typeof node.attrs.body === 'string';

/** The code editors that have been made inside an element, in their order. */
export const codeEditorViewsIn = (element: Element): CodeView[] =>
  [...element.querySelectorAll<HTMLElement>('.cm-editor')].flatMap((dom) => CodeView.findFromDOM(dom) ?? []);

/** The code editor of the block at a position, if it has been made. */
export function codeEditorViewAt(view: EditorView, pos: number): CodeView | null {
  const dom = view.nodeDOM(pos);
  return (dom instanceof Element && codeEditorViewsIn(dom)[0]) || null;
}

/** The code editor of the block at a position. A block far from the viewport has none until this makes it. */
export function ensureCodeEditor(view: EditorView, pos: number): CodeView | null {
  const dom = view.nodeDOM(pos);
  if (!(dom instanceof Element)) return null;
  drawBlockNow(dom);
  const box = dom.querySelector('.block-code');
  return (box && codeEditorMakers.get(box)?.()) ?? null;
}

/** Gives the keys to the code of the selected block, else to the document. */
export function focusSelection(view: EditorView, scrollIntoView = true): void {
  const { selection } = view.state;
  const isCode = selection instanceof NodeSelection && isCodeEditorBlock(selection.node);
  const code = isCode && ensureCodeEditor(view, selection.from);
  (code || view).focus();
  if (code) code.dispatch({ scrollIntoView });
}

/** Puts the cursor into the code editor of the block at a position; false when the block has none. */
export function focusCodeEditor(view: EditorView, pos: number, side: 'start' | 'end'): boolean {
  const code = ensureCodeEditor(view, pos);
  if (!code) return false;
  if (code.hasFocus) return true;
  code.focus();
  code.dispatch({
    selection: { anchor: side === 'start' ? 0 : code.state.doc.length },
    scrollIntoView: true,
  });
  return true;
}
