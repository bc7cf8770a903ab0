import { create } from 'zustand';

interface WhatsNewStore {
  /** Grows with every request to open the dialog. */
  openSignal: number;
  /** An announcement waits to be acknowledged. */
  hasUnseen: boolean;
  /** The card waits while it is set. */
  onboardingActive: boolean;
  setOnboardingActive: (onboardingActive: boolean) => void;
  requestOpen: () => void;
  setHasUnseen: (hasUnseen: boolean) => void;
}

export const useWhatsNewStore = create<WhatsNewStore>()((set) => ({
  openSignal: 0,
  hasUnseen: false,
  onboardingActive: false,
  setOnboardingActive: (onboardingActive) => set({ onboardingActive }),
  requestOpen: () => set(({ openSignal }) => ({ openSignal: openSignal + 1 })),
  setHasUnseen: (hasUnseen) => set({ hasUnseen }),
}));
