import type { EditorView } from '@tiptap/pm/view';

/** The element that scrolls a tab's document. A preview has that of the document around it, or none. */
export const scrollerOf = (view: EditorView): HTMLElement | null => view.dom.closest('.pelmor-scroller');

/** How far a page goes, as in the browser: it leaves some lines to read on from. */
export const pageOf = ({ clientHeight }: Element): number => clientHeight * 0.875;
