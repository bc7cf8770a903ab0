import type { Editor } from '@tiptap/core';
import { type EditorState, Plugin, PluginKey, TextSelection, type Transaction } from '@tiptap/pm/state';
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

/** The method that the cursor is in, as it was when the cursor came. */
interface EnteredMethod {
  start: number;
  text: string;
}
const entered = new PluginKey<EnteredMethod | null>('enteredMethod');

/** Who types an address first, as into a new request, means the field beside. */
function handToAddress(state: EditorState): Transaction | null {
  const { $from } = state.selection;
  const address = state.doc.nodeAt($from.after());
  const typed = $from.parent.textContent;
  const method = entered.getState(state)?.text ?? '';
  if (!/[/:]|\{\{/.test(typed) || typed === method || fieldOf(address)?.role !== 'address') return null;
  const tr = state.tr.insertText(method, $from.start(), $from.end());
  const pos = tr.doc.resolve($from.start()).after();
  selectField(tr, pos).insertText(typed);
  return tr.setSelection(TextSelection.create(tr.doc, pos + 1 + $from.parentOffset)).scrollIntoView();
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
  new Plugin<EnteredMethod | null>({
    key: entered,
    state: {
      init: () => null,
      apply({ mapping }, method, _before, state) {
        if (!isInMethod(state)) return null;
        const { $from } = state.selection;
        const isSame = method && mapping.map(method.start, -1) === $from.start();
        return { start: $from.start(), text: isSame ? method.text : $from.parent.textContent };
      },
    },
    appendTransaction(transactions, _before, state) {
      const isTyped = transactions.some(({ docChanged }) => docChanged) && isInMethod(state);
      const handed = isTyped && handToAddress(state);
      if (handed) return handed;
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
