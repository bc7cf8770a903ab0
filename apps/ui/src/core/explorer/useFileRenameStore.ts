import { create } from 'zustand';

/** Whether a new name is being typed into a row of the file tree, which must not be redrawn meanwhile. */
export const useFileRenameStore = create<{
  isRenaming: boolean;
  setIsRenaming: (isRenaming: boolean) => void;
}>()((set) => ({ isRenaming: false, setIsRenaming: (isRenaming) => set({ isRenaming }) }));
