import { Extension } from '@tiptap/core';
import { isHistoryTransaction } from '@tiptap/pm/history';
import type { Node, ResolvedPos } from '@tiptap/pm/model';
import {
  type EditorState,
  NodeSelection,
  Plugin,
  PluginKey,
  Selection,
  type Transaction,
} from '@tiptap/pm/state';
import type { EditorView } from '@tiptap/pm/view';
import { cursorBetween } from '../selection/BlockGap';
import { scrollerOf } from '../views/scrollerOf';
import { codeEditorViewAt, focusSelection, isCodeEditorBlock } from './codeEditors';

const undone = new PluginKey<boolean>('undoInCode');

/** Whether an undo or redo has made the document as it is now: code editors then bring their cursor to the change. */
export const isUndone = (state: EditorState): boolean => undone.getState(state) === true;

/** Where the first change is, if it is one to the code of a block. */
function findChangedCode({ before, mapping }: Transaction, doc: Node): number | null {
  let pos = before.content.findDiffStart(doc.content);
  // A letter that was typed and deleted is a step that changes nothing, and yet the history selects another block.
  mapping.maps[0]?.forEach((start) => {
    pos ??= start;
  });
  if (pos === null) return null;
  const [was, is] = [before.nodeAt(pos), doc.nodeAt(pos)];
  return is && isCodeEditorBlock(is) && was?.type === is.type && was.attrs.uid === is.attrs.uid ? pos : null;
}

/** Where the first change is, if none is in sight, as after Replace All or a reload. */
function findUnseenChange({ before }: Transaction, view: EditorView): ResolvedPos | null {
  const { doc } = view.state;
  const start = before.content.findDiffStart(doc.content);
  const end = before.content.findDiffEnd(doc.content);
  const sight = scrollerOf(view)?.getBoundingClientRect();
  if (start === null || !end || !sight) return null;
  const isUnseen =
    view.coordsAtPos(start).top > sight.bottom || view.coordsAtPos(Math.max(start, end.b)).bottom < sight.top;
  return isUnseen ? doc.resolve(start) : null;
}

/**
 * The code of blocks has no history of its own, only the document's. With two, an undo in code would take back no more
 * than its own part of a Replace All or a reload, and one in prose would bring back what was undone in code.
 */
export const undoInCode = Extension.create({
  name: 'undoInCode',
  addProseMirrorPlugins: () => [
    new Plugin<boolean>({
      key: undone,
      state: {
        init: () => false,
        apply: (tr, was) =>
          tr.docChanged ? isHistoryTransaction(tr.getMeta('appendedTransaction') ?? tr) : was,
      },
      // The history may select the block below the change, which the next key would write into or delete.
      appendTransaction([change], _before, { tr, selection }) {
        if (!change || !isHistoryTransaction(change) || !(selection instanceof NodeSelection)) return null;
        let isBelow = false;
        for (const map of change.mapping.maps)
          map.forEach((_start, _end, _from, to) => {
            isBelow ||= to === selection.from;
          });
        return isBelow ? tr.setSelection(cursorBetween(tr.doc, selection.from)) : null;
      },
      props: {
        // Code that is higher than the window brings its cursor into sight by itself.
        handleScrollToSelection: (view) =>
          codeEditorViewAt(view, view.state.selection.from)?.hasFocus ?? false,
      },
    }),
  ],
  onTransaction({ editor: { view, state }, transaction }) {
    if (!isHistoryTransaction(transaction)) return;
    const focused = document.activeElement;
    // The focus is lost with a block that was undone.
    if (!view.dom.contains(focused) && focused !== document.body) return;
    const code = findChangedCode(transaction, state.doc);
    const unseen = code === null && findUnseenChange(transaction, view);
    // The history may have selected the nearest text.
    if (code !== null) view.dispatch(state.tr.setSelection(NodeSelection.create(state.doc, code)));
    else if (unseen) view.dispatch(state.tr.setSelection(Selection.near(unseen)));
    if (code === null && !unseen && view.hasFocus()) return;
    focusSelection(view);
    // While code has the focus, the document doesn't scroll.
    if (code === null) view.dispatch(view.state.tr.scrollIntoView());
  },
});
