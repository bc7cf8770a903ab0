import { create } from 'zustand';

interface RevealStore {
  /** The file that the explorer is to show in its tree, once it is the active document. */
  pendingRevealPath: string | null;
  requestReveal: (path: string) => void;
  clearReveal: () => void;
}

export const useRevealStore = create<RevealStore>()((set) => ({
  pendingRevealPath: null,
  requestReveal: (path) => set({ pendingRevealPath: path }),
  clearReveal: () => set({ pendingRevealPath: null }),
}));
