import { historyField } from '@codemirror/commands';
import type { EditorSelection, Extension, StateEffect, Text } from '@codemirror/state';
import type { EditorView } from '@codemirror/view';
import { onTextForgotten, restoredCursors } from '../drafts/openTexts';

interface EditorPlace {
  selection: EditorSelection | { anchor: number };
  /** By line, not by pixel: how high the lines above are is only known once they have been drawn. */
  scroll?: StateEffect<unknown>;
  /** What can be undone in this very text. */
  history?: { doc: Text; value: unknown };
}

const places = new Map<string, EditorPlace>();
onTextForgotten((tabId) => places.delete(tabId));

/** Where cursor and scroller of an open tab stood when its editor went, and what could be undone. */
export const editorPlaces = {
  keep: (tabId: string, view: EditorView): void => {
    const { selection, doc } = view.state;
    const history = { doc, value: view.state.field(historyField, false) };
    places.set(tabId, { selection, scroll: view.scrollSnapshot(), history });
  },
  /** Nothing once the text is another. */
  history: (tabId: string, doc: Text): Extension => {
    const history = places.get(tabId)?.history;
    return history?.value && history.doc.eq(doc) ? historyField.init(() => history.value) : [];
  },
  /** Nothing when the text has become too short for it. */
  within: (tabId: string, length: number): EditorPlace | undefined => {
    const anchor = restoredCursors.get(tabId);
    const place = places.get(tabId) ?? (anchor === undefined ? undefined : { selection: { anchor } });
    if (!place) return undefined;
    const { selection } = place;
    const end = 'ranges' in selection ? Math.max(...selection.ranges.map(({ to }) => to)) : selection.anchor;
    return end <= length ? place : undefined;
  },
};
