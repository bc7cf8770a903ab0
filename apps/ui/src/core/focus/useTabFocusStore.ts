import { create } from 'zustand';

/** The tab whose content takes the keyboard as soon as it shows. */
export const useTabFocusStore = create<{ tabId: string | null }>()(() => ({ tabId: null }));

/** Whoever clicks somewhere else before the tab shows goes on there. */
const forgetTab = () => useTabFocusStore.setState({ tabId: null });

export function focusTabContent(tabId: string | null): void {
  useTabFocusStore.setState({ tabId });
  if (tabId) window.addEventListener('pointerdown', forgetTab, { capture: true, once: true });
}

/** Sent to the field that is to take a tab's focus. Who knows a better place in it prevents the default. */
export const TAKE_FOCUS = 'take-focus';
