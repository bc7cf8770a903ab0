import type { EditorSelection, StateEffect } from '@codemirror/state';
import type { EditorView } from '@codemirror/view';

interface EditorPlace {
  selection: EditorSelection | { anchor: number };
  /** By line, not by pixel: how high the lines above are is only known once they have been drawn. */
  scroll?: StateEffect<unknown>;
}

const places = new Map<string, EditorPlace>();

/** Where cursor and scroller of an open tab stood when its editor went. */
export const editorPlaces = {
  keep: (tabId: string, view: EditorView): void => {
    places.set(tabId, { selection: view.state.selection, scroll: view.scrollSnapshot() });
  },
  /** For a tab that no editor has shown since the start. */
  startAt: (tabId: string, cursor: number): void => void places.set(tabId, { selection: { anchor: cursor } }),
  forget: (tabId: string): void => void places.delete(tabId),
  /** Nothing when the text has become too short for it. */
  within: (tabId: string, length: number): EditorPlace | undefined => {
    const place = places.get(tabId);
    if (!place) return undefined;
    const { selection } = place;
    const end = 'ranges' in selection ? Math.max(...selection.ranges.map(({ to }) => to)) : selection.anchor;
    return end <= length ? place : undefined;
  },
};
