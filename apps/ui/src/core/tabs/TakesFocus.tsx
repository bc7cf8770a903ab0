import { type ReactNode, useEffect, useRef } from 'react';
import { isScrollable } from '../elements/isScrollable';
import { enterTab, TAKE_FOCUS, useTabFocusStore } from '../focus/useTabFocusStore';

const TYPED_INTO = '[data-takes-focus], [contenteditable="true"], textarea, input:not([type="hidden"])';

/** Where nothing is typed, keys scroll: but only what has the focus, and what is around it. */
function readIn(content: HTMLElement): HTMLElement {
  const scroller = [...content.querySelectorAll<HTMLElement>('*')].find(
    (element) => element.scrollHeight > element.clientHeight && isScrollable(element),
  );
  if (!scroller) return content;
  scroller.tabIndex = 0;
  return scroller;
}

function giveFocusTo(content: HTMLElement): void {
  const fields = [...content.querySelectorAll<HTMLElement>(TYPED_INTO)];
  // The terminals of a panel lie in one box, and those behind take no focus.
  const isFree = (field: HTMLElement) => !field.closest('[inert]');
  const chosen = fields.find((field) => field === document.activeElement && isFree(field));
  const target = chosen ?? fields.find(isFree) ?? readIn(content);
  if (target.dispatchEvent(new Event(TAKE_FOCUS, { cancelable: true })))
    target.focus({ preventScroll: true });
}

/** Stands behind a tab's content in the same box, and hands it the focus that was asked for. */
export function TakesFocus({ tabId, isShown }: { tabId: string; isShown: boolean }): ReactNode {
  const mark = useRef<HTMLSpanElement>(null);
  const isWanted = useTabFocusStore(({ requests }) => requests.some((request) => request.tabId === tabId));
  useEffect(() => {
    if (!isWanted || !isShown) return;
    // An editor is drawn in the render that follows the effects of its first one.
    queueMicrotask(() => {
      const content = mark.current?.parentElement;
      if (!content) return;
      void enterTab(tabId, () => giveFocusTo(content));
      if (content.childElementCount > 1) return;
      // The screen's code is still loading. Until it shows, the focus waits on the panel.
      new MutationObserver((_, observer) => {
        observer.disconnect();
        if (document.activeElement === content) giveFocusTo(content);
      }).observe(content, { childList: true });
    });
  }, [tabId, isWanted, isShown]);
  return <span ref={mark} hidden />;
}
