import { create } from 'zustand';

/** The tab whose content takes the keyboard as soon as it shows. */
export const useTabFocusStore = create<{ tabId: string | null }>()(() => ({ tabId: null }));

export const focusTabContent = (tabId: string | null): void => useTabFocusStore.setState({ tabId });

/** Sent to the field that is to take a tab's focus. Who knows a better place in it prevents the default. */
export const TAKE_FOCUS = 'take-focus';
