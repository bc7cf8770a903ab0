import { EditorState, type Extension, type Text, type TransactionSpec } from '@codemirror/state';
import { EditorView, ViewPlugin } from '@codemirror/view';
import { withoutJsonComments } from '@pelmor/engine';

export const isJson = (lang: string): boolean => lang === 'json' || lang === 'jsonc';

/** On what shows an empty JSON text: draws braces around the cursor, which are no part of the text. */
export const JSON_HINT = 'json-hint';

/** What is first put into an empty text goes between the braces of the hint, unless it brings its own. */
function braces(doc: Text): TransactionSpec {
  if (/^\s*[{[]/.test(withoutJsonComments(doc.toString()))) return {};
  return {
    changes: [
      { from: 0, insert: '{\n  ' },
      { from: doc.length, insert: '\n}' },
    ],
  };
}

const addBraces = EditorState.transactionFilter.of((transaction) => {
  const { startState, newDoc } = transaction;
  const isFirst = startState.doc.length === 0 && newDoc.length > 0 && transaction.isUserEvent('input');
  if (!isFirst || transaction.isUserEvent('input.type.compose')) return transaction;
  // A blank alone would take the hint away, and what is typed after it would get no braces.
  return newDoc.toString().trim() ? [transaction, { ...braces(newDoc), sequential: true }] : [];
});

/** A quote may be a dead key. Changing the text around a letter that is being composed would end it. */
const addBracesAfterComposing = ViewPlugin.define(() => ({ wasEmpty: false }), {
  eventObservers: {
    compositionstart(_, { state }) {
      this.wasEmpty = state.doc.length === 0;
    },
    compositionend(_, view) {
      if (this.wasEmpty) setTimeout(() => view.state.doc.length > 0 && view.dispatch(braces(view.state.doc)));
    },
  },
});

export const jsonHint: Extension = [
  addBraces,
  addBracesAfterComposing,
  EditorView.contentAttributes.of(({ state }) => (state.doc.length > 0 ? null : { class: JSON_HINT })),
];
