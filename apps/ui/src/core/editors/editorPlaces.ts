import type { EditorSelection, StateEffect } from '@codemirror/state';
import type { EditorView } from '@codemirror/view';
import { onTextForgotten, restoredCursors } from '../drafts/openTexts';

interface EditorPlace {
  selection: EditorSelection | { anchor: number };
  /** By line, not by pixel: how high the lines above are is only known once they have been drawn. */
  scroll?: StateEffect<unknown>;
}

const places = new Map<string, EditorPlace>();
onTextForgotten((tabId) => places.delete(tabId));

/** Where cursor and scroller of an open tab stood when its editor went. */
export const editorPlaces = {
  keep: (tabId: string, view: EditorView): void => {
    places.set(tabId, { selection: view.state.selection, scroll: view.scrollSnapshot() });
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
