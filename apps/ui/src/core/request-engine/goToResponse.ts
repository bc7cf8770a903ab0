import { cachedActiveTab } from '../cache/cachedTabs';
import { focusMainPanel } from '../focus/focusMainPanel';
import { openResponsePanel } from './run/openResponsePanel';

const PANEL = '[data-response-panel]';
/** The panel may be drawn for the first time. */
const LONGEST_WAIT_MS = 2000;

/** Leads the keyboard to the response's text, and from the panel back to where it was in the document. */
export function goToResponse(): void {
  const before = document.activeElement;
  const tab = cachedActiveTab('main');
  if (before?.closest(PANEL) || !tab) {
    focusMainPanel();
    return;
  }
  openResponsePanel(tab.id);
  const until = performance.now() + LONGEST_WAIT_MS;
  const enter = () => {
    // By now the user may be somewhere else.
    if (document.activeElement !== before || performance.now() > until) return;
    const panel = document.querySelector<HTMLElement>(PANEL);
    const texts = panel?.querySelectorAll<HTMLElement>('.cm-content') ?? [];
    const text = [...texts].find((one) => one.checkVisibility({ visibilityProperty: true }));
    (text ?? panel)?.focus();
    if (document.activeElement === before) requestAnimationFrame(enter);
  };
  enter();
}
