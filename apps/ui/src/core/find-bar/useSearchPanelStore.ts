import { create } from 'zustand';

interface SearchPanelStore {
  /** The left sidebar shows find in files in place of the file explorer. */
  isSearching: boolean;
  /** Grows with every request to open it, so that its field takes the focus again. */
  openTick: number;
  openWithReplaceTick: number;
  setIsSearching: (value: boolean | ((current: boolean) => boolean)) => void;
  openWithReplace: () => void;
}

export const useSearchPanelStore = create<SearchPanelStore>()((set) => ({
  isSearching: false,
  openTick: 0,
  openWithReplaceTick: 0,
  setIsSearching: (value) =>
    set(({ isSearching, openTick }) => {
      const next = typeof value === 'function' ? value(isSearching) : value;
      return { isSearching: next, openTick: next ? openTick + 1 : openTick };
    }),
  openWithReplace: () =>
    set(({ openTick, openWithReplaceTick }) => ({
      isSearching: true,
      openTick: openTick + 1,
      openWithReplaceTick: openWithReplaceTick + 1,
    })),
}));
