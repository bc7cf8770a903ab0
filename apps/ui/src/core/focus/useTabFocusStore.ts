import { create } from 'zustand';

/** The tab whose content takes the keyboard as soon as it shows. */
export const useTabFocusStore = create<{ tabId: string | null }>()(() => ({ tabId: null }));

export const focusTabContent = (tabId: string | null): void => useTabFocusStore.setState({ tabId });
