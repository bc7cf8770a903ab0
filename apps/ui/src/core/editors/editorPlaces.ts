import type { EditorSelection, StateEffect } from '@codemirror/state';
import type { EditorView } from '@codemirror/view';

interface EditorPlace {
  selection: EditorSelection;
  /** By line, not by pixel: how high the lines above are is only known once they have been drawn. */
  scroll: StateEffect<unknown>;
}

const places = new Map<string, EditorPlace>();

/** Where cursor and scroller of an open tab stood when its editor went. */
export const editorPlaces = {
  keep: (tabId: string, view: EditorView): void => {
    places.set(tabId, { selection: view.state.selection, scroll: view.scrollSnapshot() });
  },
  forget: (tabId: string): void => void places.delete(tabId),
  /** Nothing when the text has become too short for it. */
  within: (tabId: string, length: number): EditorPlace | undefined => {
    const place = places.get(tabId);
    const isWithin = place?.selection.ranges.every(({ to }) => to <= length);
    return isWithin ? place : undefined;
  },
};
