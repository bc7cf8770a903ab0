import type { Editor } from '@tiptap/core';
import type { Node } from '@tiptap/pm/model';
import { EditorState } from '@tiptap/pm/state';
import type { EditorView } from '@tiptap/pm/view';

/** Leaves out the plugins that fail on a document; false when none does. */
export type DropBroken = (failure: unknown, doc?: Node) => boolean;

/** An update that failed halfway leaves a page that the view takes for its document, and reads back wrongly. */
function redraw(view: EditorView, state: EditorState): void {
  Reflect.get(view, 'docView').markDirty(-1, -1);
  view.updateState(state);
}

/**
 * Keeps an editor's document right when an update fails. Where a plugin is at fault, other extensions follow, and with
 * them another editor: this one only hands on what was typed, and its plugins have no more say in that.
 */
export function guardUpdates(editor: Editor, dropBroken: DropBroken): void {
  const { extensionManager } = editor;
  const withExtensions = extensionManager.dispatchTransaction.bind(extensionManager);
  let isDrawn = false;
  editor.on('transaction', () => {
    isDrawn = true;
  });
  extensionManager.dispatchTransaction = (base) => {
    const dispatch = withExtensions(base);
    return (transaction) => {
      const before = editor.state;
      // One for another document is refused, and that is for its sender to hear.
      if (!transaction.before.eq(before.doc)) return dispatch(transaction);
      isDrawn = false;
      try {
        dispatch(transaction);
      } catch (failure) {
        const { doc, selection } = transaction;
        if (dropBroken(failure, isDrawn ? undefined : doc))
          editor.view.state = EditorState.create({ doc, selection });
        else {
          if (!isDrawn) redraw(editor.view, before);
          throw failure;
        }
      }
    };
  };
}
