import { create } from 'zustand';

/** What is typed into the search of the settings; others set it to lead to a setting. */
export const useSettingsSearch = create<{ query: string }>()(() => ({ query: '' }));
