import type { Middleware } from '@floating-ui/dom';
import type { Editor, Range } from '@tiptap/core';
import { isHistoryTransaction } from '@tiptap/pm/history';
import { type EditorState, Plugin, type PluginKey, type Transaction } from '@tiptap/pm/state';
import type { ComponentType, Ref } from 'react';
import { type SuggestionKeys, SuggestionPopup } from './SuggestionPopup';

export interface Suggestion {
  /** The trigger and the query; it ends at the cursor. */
  range: Range;
  query: string;
  /** Escape has closed the list, and typing on doesn't open it again. */
  isDismissed?: boolean;
}

export interface SuggestionListProps extends Suggestion {
  editor: Editor;
  /** Ends the suggestion until the user types on. */
  close(): void;
  ref: Ref<SuggestionKeys>;
}

interface SuggestionOptions {
  editor: Editor;
  key: PluginKey<Suggestion | null>;
  /** Tried on the text block up to the cursor. It ends with `$`, and its first group is the query. */
  trigger: RegExp;
  allow?(state: EditorState, range: Range): boolean;
  /** The next letter after Escape shows the list again. */
  returnsAfterEscape?: boolean;
  /** Draws the entries for the query, or nothing. */
  List: ComponentType<SuggestionListProps>;
  /** Places the popup; by default it is below the trigger, or above it where there is no room. */
  middleware?: Middleware[];
}

/** Stands for an inline node, so that offsets in the text are offsets in the block. */
const INLINE_NODE = '\uFFFC';

/** Opens a list at the cursor without a trigger. The next edit or move of the cursor ends it. */
export function openSuggestion(transaction: Transaction, key: SuggestionOptions['key']): Transaction {
  const { from } = transaction.selection;
  return transaction.setMeta(key, { range: { from, to: from }, query: '' } satisfies Suggestion);
}

/** Shows a list while a trigger is being typed. Moving the cursor into such a text opens nothing. */
export function suggestionPlugin({
  editor,
  key,
  trigger,
  allow,
  returnsAfterEscape,
  List,
  middleware,
}: SuggestionOptions): Plugin {
  function findSuggestion(state: EditorState): Suggestion | null {
    const { $from, empty } = state.selection;
    if (!empty || !$from.parent.isTextblock) return null;
    const match = trigger.exec($from.parent.textBetween(0, $from.parentOffset, undefined, INLINE_NODE));
    if (!match) return null;
    const range = { from: $from.start() + match.index, to: $from.pos };
    return allow?.(state, range) === false ? null : { range, query: match[1] ?? '' };
  }

  return new Plugin<Suggestion | null>({
    key,
    state: {
      init: () => null,
      apply(transaction, previous, before, state) {
        // The keys that follow an undo are meant for the text.
        if (isHistoryTransaction(transaction.getMeta('appendedTransaction') ?? transaction)) return null;
        const forced: Suggestion | null | undefined = transaction.getMeta(key);
        if (forced !== undefined) return forced;
        if (transaction.getMeta('fromFile')) return null;
        if (!transaction.docChanged && (!previous || state.selection.eq(before.selection))) return previous;
        const found = findSuggestion(state);
        if (found && found.range.from === previous?.range.from)
          return { ...found, isDismissed: previous.isDismissed };
        return transaction.docChanged ? found : null;
      },
    },
    view(view) {
      let popup: SuggestionPopup | null = null;
      const close = () => {
        if (popup) view.dispatch(view.state.tr.setMeta(key, null));
      };
      const dismiss = () => {
        const suggestion = key.getState(view.state);
        if (suggestion) view.dispatch(view.state.tr.setMeta(key, { ...suggestion, isDismissed: true }));
      };
      const destroy = () => {
        popup?.destroy();
        popup = null;
      };
      return {
        update(_, before) {
          const suggestion = key.getState(view.state);
          if (suggestion === key.getState(before)) return;
          // In a hidden tab, or behind another program, nobody would use the list or close it.
          const hasKeys = view.editable && view.hasFocus() && document.hasFocus();
          if (!suggestion || suggestion.isDismissed || !hasKeys) return destroy();
          popup ??= new SuggestionPopup(view, close, returnsAfterEscape ? close : dismiss, middleware);
          popup.show(suggestion.range.from, (ref) => (
            <List {...suggestion} editor={editor} close={close} ref={ref} />
          ));
        },
        destroy,
      };
    },
  });
}
