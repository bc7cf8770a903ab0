import type { EditorView } from '@tiptap/pm/view';

/** The element that scrolls a tab's document. A preview has that of the document around it, or none. */
export const scrollerOf = (view: EditorView): HTMLElement | null => view.dom.closest('.pelmor-scroller');
