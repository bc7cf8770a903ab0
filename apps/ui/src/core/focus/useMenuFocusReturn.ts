import { useRef } from 'react';
import { focusMainPanel } from './focusMainPanel';

/** Properties for a menu's trigger and content: opened by mouse, it returns the focus to where the user was typing. */
export function useMenuFocusReturn() {
  const before = useRef<Element | null>(null);
  return {
    trigger: {
      onPointerDownCapture: () => {
        before.current = document.activeElement;
      },
      onKeyDownCapture: () => {
        before.current = null;
      },
    },
    content: {
      onCloseAutoFocus: (event: Event) => {
        if (!before.current) return;
        event.preventDefault();
        // The chosen action may have taken the focus already.
        if (document.activeElement !== document.body) return;
        if (before.current instanceof HTMLElement) before.current.focus({ preventScroll: true });
        if (document.activeElement === document.body) focusMainPanel();
      },
    },
  };
}
