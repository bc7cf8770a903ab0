import type { BlockNode } from '@pelmor/contract';
import { type RefObject, useLayoutEffect } from 'react';
import { sectionIndexOf, useResponseStore } from '../stores/responseStore';

const EDITOR_KINDS = ['response-body', 'response-headers', 'request-headers', 'request-summary'];
/** The plugins' views draw their editors a little later than the viewer appears. */
const RESTORE_AFTER_MS = [0, 60, 140];

/** The scrolling elements of the code editors in a viewer, by their scroll keys. */
const editorScrollers = (viewer: Element): [key: string, scroller: Element][] =>
  EDITOR_KINDS.flatMap((kind) => {
    const scrollers = [...viewer.querySelectorAll(`.${kind}-editor .cm-scroller`)];
    return scrollers.map((scroller, index): [string, Element] => [
      scrollers.length > 1 ? `${kind}:${index}` : kind,
      scroller,
    ]);
  });

/**
 * Keeps the offsets of a viewer and its code editors for a tab, and restores them when it shows or has other content. The
 * response of another section starts at the top.
 */
export function useKeptScroll(
  box: RefObject<HTMLElement | null>,
  tabId: string | null,
  content: BlockNode | null,
): void {
  useLayoutEffect(() => {
    const viewer = box.current;
    if (!viewer || !tabId || !content) return;
    const store = useResponseStore.getState();
    if (!store.keepScrollOfSection(tabId, sectionIndexOf(content)))
      for (const scroller of [viewer, ...editorScrollers(viewer).map(([, editor]) => editor)])
        scroller.scrollTop = 0;
    const panelOffset = store.getResponsePanelScrollForTab(tabId);
    const editorOffsets = store.getResponseNodeScrollsForTab(tabId);
    const scrollTo = (element: Element, offset = 0) => {
      if (offset > 0 && Math.abs(element.scrollTop - offset) > 1) element.scrollTop = offset;
    };
    const restore = () => {
      scrollTo(viewer, panelOffset);
      for (const [key, scroller] of editorScrollers(viewer)) scrollTo(scroller, editorOffsets[key]);
    };
    restore();
    const timers = RESTORE_AFTER_MS.map((delay) => setTimeout(restore, delay));

    // Scroll events come once a frame. An offset that is cut short while the content is laid out is mended by a later restore.
    const report = ({ target }: Event) => {
      if (target === viewer) return store.setResponsePanelScrollForTab(tabId, viewer.scrollTop);
      const found = editorScrollers(viewer).find(([, scroller]) => scroller === target);
      if (found) store.setResponseNodeScrollForTab(tabId, found[0], found[1].scrollTop);
    };
    viewer.addEventListener('scroll', report, { capture: true, passive: true });
    return () => {
      timers.forEach(clearTimeout);
      viewer.removeEventListener('scroll', report, { capture: true });
    };
  }, [box, tabId, content]);
}
