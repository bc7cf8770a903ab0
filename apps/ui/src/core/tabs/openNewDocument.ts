import { bridge } from '../bridge';
import { onCoreEvent } from '../events/relayCoreEvents';
import { noteAct, onceTypingPauses, rememberPlace } from '../focus/rememberPlace';
import { focusTabContent } from '../focus/useTabFocusStore';

let isAsking = false;

async function askForDocument(): Promise<string | undefined> {
  isAsking = true;
  await bridge.menuNewFile().finally(() => {
    isAsking = false;
  });
  return (await bridge.tab.getActiveTab())?.id;
}

/** What is typed right behind the key goes into the new document; it would change the one that still shows. */
export async function openNewDocument(): Promise<void> {
  const opened = askForDocument();
  focusTabContent(opened);
  await opened;
}

/** Whoever opens a document from the system's menu or a terminal goes on by typing. */
export function focusNewDocuments(): void {
  onCoreEvent('file:newTab', ({ tab }) => {
    // The core shows it already, and what was asked for before must not cover it.
    noteAct();
    const place = rememberPlace();
    place.claimPanel('main');
    if (isAsking) return;
    onceTypingPauses(() => {
      if (place.isUnchanged() || document.activeElement === document.body) focusTabContent(tab.id);
    });
  });
}
