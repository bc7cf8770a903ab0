import { onCoreEvent } from '../events/relayCoreEvents';
import { focusTabContent } from '../focus/useTabFocusStore';

/** Whoever opens a document from a menu, a key or a terminal goes on by typing. */
export function focusNewDocuments(): void {
  onCoreEvent('file:newTab', ({ tab }) => focusTabContent(tab.id));
}
