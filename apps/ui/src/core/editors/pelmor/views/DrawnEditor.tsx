import { EditorContent, type EditorContentProps } from '@tiptap/react';
import type { ReactNode } from 'react';
import { flushSync } from 'react-dom';
import { create } from 'zustand';

const useDrawCount = create<number>()(() => 0);

/** The framework shows new React parts only in a microtask, also within `flushSync`, unless its content renders. */
export function drawAtOnce(addParts: () => void): void {
  flushSync(() => {
    addParts();
    useDrawCount.setState((count) => count + 1);
  });
}

/** An editor's place on the page. Use it for `EditorContent`, or `drawBlockNow` would come too late. */
export function DrawnEditor(properties: Pick<EditorContentProps, 'editor' | 'hidden'>): ReactNode {
  return <EditorContent {...properties} data-draw-count={useDrawCount()} />;
}
