import { Extension } from '@tiptap/core';
import type { Node } from '@tiptap/pm/model';
import { type EditorState, type Selection, TextSelection } from '@tiptap/pm/state';
import { fieldOf } from '../fields/fieldCursor';
import { findAncestor, isCell, isOwned } from './findAncestor';

/** What Mod+A selects short of the whole document. */
function nextSelection({ doc, selection }: EditorState): Selection | undefined {
  const contentOf = (matches: (node: Node) => boolean) => {
    const found = findAncestor(selection.$from, matches);
    return found && TextSelection.between(doc.resolve(found.start), doc.resolve(found.end));
  };
  const field = contentOf(isCell) ?? contentOf((node) => fieldOf(node) !== undefined);
  if (field) return field;
  const block = contentOf(isOwned) ?? contentOf(({ type }) => type.name === 'blockquote');
  return block && (block.from < selection.from || block.to > selection.to) ? block : undefined;
}

export const cmdAll = Extension.create({
  name: 'cmdAll',
  addKeyboardShortcuts: () => ({
    'Mod-a': ({ editor: { state, view } }) => {
      const selection = nextSelection(state);
      if (selection) view.dispatch(state.tr.setSelection(selection));
      return Boolean(selection);
    },
  }),
});
