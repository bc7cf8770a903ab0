import type { HistoryEntry } from '@pelmor/contract';
import { create } from 'zustand';
import { newestFirst } from './entries/readHistory';

interface HistoryStore {
  /** Those of the document that the file panel shows, newest first. */
  entries: HistoryEntry[];
  currentFilePath: string | null;
  /** Those of the project, newest first. Complete only once the global panel has been shown. */
  allEntries: HistoryEntry[];
  allEntriesLoading: boolean;
  setEntries(currentFilePath: string, entries: HistoryEntry[]): void;
  clearEntries(): void;
  setAllEntries(allEntries: HistoryEntry[]): void;
  setAllEntriesLoading(allEntriesLoading: boolean): void;
  /** Into the file panel's list only when that shows the entry's document. */
  addEntry(entry: HistoryEntry): void;
  removeEntries(isRemoved: (entry: HistoryEntry) => boolean): void;
}

/** Every entry in here has its `filePath`. */
export const useHistoryStore = create<HistoryStore>()((set, get) => ({
  entries: [],
  currentFilePath: null,
  allEntries: [],
  allEntriesLoading: false,
  setEntries: (currentFilePath, entries) => set({ currentFilePath, entries }),
  clearEntries: () => set({ currentFilePath: null, entries: [] }),
  setAllEntries: (allEntries) => set({ allEntries, allEntriesLoading: false }),
  setAllEntriesLoading: (allEntriesLoading) => set({ allEntriesLoading }),
  addEntry(entry) {
    const { entries, allEntries, currentFilePath } = get();
    const added = (list: HistoryEntry[]) => newestFirst([entry, ...list]);
    set({
      allEntries: added(allEntries),
      ...(entry.filePath === currentFilePath && { entries: added(entries) }),
    });
  },
  removeEntries(isRemoved) {
    const kept = (list: HistoryEntry[]) => list.filter((entry) => !isRemoved(entry));
    set({ entries: kept(get().entries), allEntries: kept(get().allEntries) });
  },
}));
