import { create } from 'zustand';
import { readStored, writeStored } from '../storage';

type Position = 'top' | 'side';
const STORAGE_KEY = 'pelmor:sidebar-tabs-position';

interface SidebarTabsPositionStore {
  position: Position;
  setPosition: (position: Position) => void;
  togglePosition: () => void;
}

/** Whether the left sidebar's tabs lie above it or along the window's edge. */
export const useSidebarTabsPositionStore = create<SidebarTabsPositionStore>()((set, get) => ({
  position: readStored(STORAGE_KEY) === 'side' ? 'side' : 'top',
  setPosition: (position) => {
    writeStored(STORAGE_KEY, position);
    set({ position });
  },
  togglePosition: () => get().setPosition(get().position === 'top' ? 'side' : 'top'),
}));
