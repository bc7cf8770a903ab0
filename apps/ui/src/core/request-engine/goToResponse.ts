import { cachedActiveTab } from '../cache/cachedTabs';
import { focusMainPanel } from '../focus/focusMainPanel';
import { focusOnceShown } from '../focus/focusOnceShown';
import { rememberPlace } from '../focus/rememberPlace';
import { openResponsePanel } from './run/openResponsePanel';

const PANEL = '[data-response-panel]';

/** Leads the keyboard to the response's text, and from there or beside a tab without responses to the tab's content. */
export function goToResponse(): void {
  const tab = cachedActiveTab('main');
  if (document.activeElement?.closest(PANEL) || tab?.type !== 'document') {
    focusMainPanel();
    return;
  }
  openResponsePanel(tab.id);
  focusOnceShown(rememberPlace(), () => {
    const panel = document.querySelector<HTMLElement>(PANEL);
    const texts = panel?.querySelectorAll<HTMLElement>('.cm-content') ?? [];
    return [...texts].find((one) => one.checkVisibility({ visibilityProperty: true })) ?? panel;
  });
}
