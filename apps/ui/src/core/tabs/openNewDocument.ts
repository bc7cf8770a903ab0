import { onCoreEvent } from '../events/relayCoreEvents';
import { noteAct, onceTypingPauses, rememberPlace } from '../focus/rememberPlace';
import { focusTabContent } from '../focus/useTabFocusStore';
import { nextUntitledTab } from './nextUntitledTab';
import { openPanelTab } from './panelTabs';

/** What is typed right behind the key goes into the new document, also when the user is elsewhere by the time it shows. */
export const openNewDocument = () =>
  openPanelTab({ panelId: 'main', tab: nextUntitledTab(), place: rememberPlace() });

/** Whoever opens a document from the system's menu or a terminal goes on by typing. */
export function focusNewDocuments(): void {
  onCoreEvent('file:newTab', ({ tab }) => {
    // The core shows it already, and what was asked for before must not cover it.
    noteAct();
    const place = rememberPlace();
    place.claimPanel('main');
    onceTypingPauses(() => {
      if (place.isUnchanged()) focusTabContent(tab.id);
    });
  });
}
