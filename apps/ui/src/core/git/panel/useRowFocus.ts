import { type FocusEvent, useLayoutEffect, useRef } from 'react';

const ROW = '[data-scm-row]';

/**
 * A file that is staged or discarded leaves its list, and the focus in its row would be lost: it goes to the row that
 * takes the place. Give the result to the element around the lists, which must be able to take the focus itself.
 */
export function useRowFocus() {
  const lists = useRef<HTMLDivElement>(null);
  const focused = useRef<{ element: Element; section: Element | null; place: number } | null>(null);
  useLayoutEffect(() => {
    if (!focused.current || document.activeElement !== document.body) return;
    const { element, section, place } = focused.current;
    if (element.checkVisibility()) return;
    const around = section?.isConnected ? section : lists.current;
    const rows = [...(around?.querySelectorAll(`${ROW} > button`) ?? [])];
    const next = rows[place] ?? rows.at(-1) ?? lists.current;
    if (next instanceof HTMLElement) next.focus();
  });
  return {
    ref: lists,
    onFocus({ target }: FocusEvent) {
      const section = target.closest('[data-scm-section]');
      const row = target.closest(ROW);
      const place = row && section ? [...section.querySelectorAll(ROW)].indexOf(row) : 0;
      focused.current = { element: target, section, place };
    },
    onBlur({ relatedTarget }: FocusEvent) {
      // A question can't give the focus back to a button that shows only in the row with the focus.
      const isAsked = relatedTarget && !document.getElementById('app')?.contains(relatedTarget);
      if (!isAsked) focused.current = null;
    },
  };
}
