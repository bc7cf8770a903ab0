/*
 * Shared open state, false at first; the `about` command sets it to true.
 */
import { create } from 'zustand';

export const useAboutStore = create<{ isOpen: boolean; setIsOpen: (isOpen: boolean) => void }>()((set) => ({
  isOpen: false,
  setIsOpen: (isOpen) => set({ isOpen }),
}));
