import { create } from 'zustand';
import { readStored, writeStored } from '../storage';

type Position = 'top' | 'side';
const STORAGE_KEY = 'pelmor:sidebar-tabs-position';
const storedPosition = (): Position => (readStored(STORAGE_KEY) === 'side' ? 'side' : 'top');

interface SidebarTabsPositionStore {
  position: Position;
  setPosition: (position: Position) => void;
  togglePosition: () => void;
}

/** Whether the left sidebar's tabs lie above it or along the window's edge. */
export const useSidebarTabsPositionStore = create<SidebarTabsPositionStore>()((set, get) => ({
  position: storedPosition(),
  setPosition: (position) => {
    writeStored(STORAGE_KEY, position);
    set({ position });
  },
  togglePosition: () => get().setPosition(get().position === 'top' ? 'side' : 'top'),
}));

// Another window has changed it.
globalThis.addEventListener?.('storage', ({ key }) => {
  if (key === STORAGE_KEY) useSidebarTabsPositionStore.setState({ position: storedPosition() });
});
