import { cachedPanelTabs } from '../cache/cachedTabs';
import { focusTabContent } from './useTabFocusStore';

/** Where the keyboard goes on when what it was in is gone. */
export function focusMainPanel(): void {
  const { activeTabId } = cachedPanelTabs('main');
  if (activeTabId) focusTabContent(activeTabId);
  else document.getElementById('main-editor')?.focus();
}
