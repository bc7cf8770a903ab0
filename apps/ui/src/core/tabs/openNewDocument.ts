import { bridge } from '../bridge';
import { holdKeys } from '../focus/holdKeys';

/** A screen that never takes the focus must not keep the keyboard for good. */
const LONGEST_WAIT_MS = 5000;

/** Resolves as soon as the user can type into a document. A dialog above it keeps the focus. */
const textFocused = (tabId: string): Promise<void> =>
  new Promise((resolve) => {
    const look = () => {
      const focused = document.activeElement;
      if (focused?.closest('[role="dialog"], [role="alertdialog"]')) return end();
      if (!(focused instanceof HTMLElement && focused.isContentEditable)) return;
      if (focused.closest<HTMLElement>('[data-tab-id]')?.dataset.tabId === tabId) end();
    };
    const end = () => {
      clearTimeout(timer);
      document.removeEventListener('focusin', look);
      resolve();
    };
    const timer = setTimeout(end, LONGEST_WAIT_MS);
    document.addEventListener('focusin', look);
    look();
  });

/** What is typed right behind the key goes into the new document; it would change the one that still shows. */
export const openNewDocument = (): Promise<void> =>
  holdKeys(async () => {
    await bridge.menuNewFile();
    const tab = await bridge.tab.getActiveTab();
    if (tab) await textFocused(tab.id);
  });
