/*
 * Keeps an outline in step with an editor's document, together with the set of unfolded sections.
 * Transactions start a timer, and the timer rebuilds the outline; a drag stops it until the drag
 * ends, which rebuilds at once.
 */
import type { Editor } from '@tiptap/core';
import { useLayoutEffect, useState } from 'react';
import { buildOutline, type OutlineSection } from './buildOutline';

const DEBOUNCE_MS = 120;

interface Outline {
  sections: OutlineSection[];
  /** By their place in the list. */
  expanded: ReadonlySet<number>;
}

/** Follows a document after each pause in typing, and stands still while blocks are dragged. */
export function useOutline(editor: Editor): Outline & { toggle(index: number): void } {
  const [outline, setOutline] = useState<Outline>({ sections: [], expanded: new Set() });

  useLayoutEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    let isDragging = false;
    // The document last outlined. Documents are immutable, so comparing references is enough to
    // tell that a transaction only moved the selection.
    let shown = editor.state.doc;
    const refresh = () => {
      isDragging = false;
      shown = editor.state.doc;
      const sections = buildOutline(shown);
      // At the first refresh nothing is unfolded yet, so all places are: three sections give 0, 1
      // and 2. Later refreshes keep the reader's choice.
      setOutline(({ expanded }) => ({
        sections,
        expanded: expanded.size > 0 ? expanded : new Set(sections.keys()),
      }));
    };
    const follow = () => {
      clearTimeout(timer);
      if (!isDragging && editor.state.doc !== shown) timer = setTimeout(refresh, DEBOUNCE_MS);
    };
    const pause = () => {
      isDragging = true;
      // A refresh already due would otherwise still fire during the drag.
      clearTimeout(timer);
    };
    refresh();
    const listeners = new AbortController();
    document.addEventListener('pelmor:block-drag-start', pause, { signal: listeners.signal });
    document.addEventListener('pelmor:block-drag-end', refresh, { signal: listeners.signal });
    editor.on('transaction', follow);
    return () => {
      clearTimeout(timer);
      listeners.abort();
      editor.off('transaction', follow);
    };
  }, [editor]);

  const toggle = (index: number) =>
    setOutline(({ sections, expanded }) => {
      const next = new Set(expanded);
      // `delete` returns false if the section was folded, and then it is added. The copy gives
      // React a new set to notice.
      if (!next.delete(index)) next.add(index);
      return { sections, expanded: next };
    });
  return { ...outline, toggle };
}
