import { create } from 'zustand';

interface WhatsNewStore {
  /** Grows with every request to open the dialog. */
  openSignal: number;
  /** An announcement waits to be acknowledged. */
  hasUnseen: boolean;
  requestOpen: () => void;
  setHasUnseen: (hasUnseen: boolean) => void;
}

export const useWhatsNewStore = create<WhatsNewStore>()((set) => ({
  openSignal: 0,
  hasUnseen: false,
  requestOpen: () => set(({ openSignal }) => ({ openSignal: openSignal + 1 })),
  setHasUnseen: (hasUnseen) => set({ hasUnseen }),
}));
