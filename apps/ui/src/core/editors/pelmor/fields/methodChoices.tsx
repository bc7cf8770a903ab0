import type { Editor } from '@tiptap/core';
import { type EditorState, Plugin, PluginKey } from '@tiptap/pm/state';
import type { ReactNode } from 'react';
import {
  openSuggestion,
  type Suggestion,
  type SuggestionListProps,
  suggestionPlugin,
} from '../suggestions/suggestionPlugin';
import { VariableList } from '../suggestions/VariableList';
import { fieldOf, goToNextField, selectField } from './fieldCursor';

const key = new PluginKey<Suggestion | null>('methodChoices');

const isInMethod = ({ selection }: EditorState) => fieldOf(selection.$from.parent)?.role === 'method';

function MethodList(properties: SuggestionListProps): ReactNode {
  const { editor, query } = properties;
  const { parent } = editor.state.selection.$from;
  const choices = (fieldOf(parent)?.choices ?? []).filter((name) => name.startsWith(query.toUpperCase()));
  const written = parent.textContent.trim().toUpperCase();
  // Enter on a method of the user's own must keep it.
  if (!query && written && !choices.includes(written)) choices.unshift(written);
  const choose = (method: string) => {
    const { tr, selection } = editor.state;
    if (method !== selection.$from.parent.textContent)
      selectField(tr, selection.$from.before()).insertText(method);
    goToNextField(tr);
    editor.view.dispatch(tr);
  };
  const items = choices.map((label) => ({ label }));
  return <VariableList {...properties} items={items} first={choices.indexOf(written)} onChoose={choose} />;
}

/** A method offers its choices while it is typed, and while it is selected, as a click leaves it. */
export const methodChoices = (editor: Editor): Plugin[] => [
  suggestionPlugin({
    editor,
    key,
    trigger: /^(\S*)$/,
    allow: isInMethod,
    returnsAfterEscape: true,
    List: MethodList,
  }),
  new Plugin({
    appendTransaction(transactions, _before, state) {
      const { $from, from, to } = state.selection;
      const hasMoved = transactions.some(({ selectionSet, docChanged }) => selectionSet || docChanged);
      const isWhole = isInMethod(state) && from === $from.start() && to === $from.end();
      return hasMoved && isWhole && !key.getState(state) ? openSuggestion(state.tr, key) : null;
    },
    props: {
      handleClickOn(view, _pos, node, nodePos) {
        const { importedFrom } = view.state.doc.resolve(nodePos).parent.attrs;
        if (fieldOf(node)?.role !== 'method' || !view.editable || importedFrom) return false;
        view.dispatch(selectField(view.state.tr, nodePos));
        return true;
      },
    },
  }),
];
