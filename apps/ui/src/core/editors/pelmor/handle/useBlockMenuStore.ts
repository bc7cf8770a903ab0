import { create } from 'zustand';

/** Grows with every request by key to open the menu of the block at the cursor. */
export const useBlockMenuStore = create<{ requests: number }>()(() => ({ requests: 0 }));

export const openBlockMenu = (): void =>
  useBlockMenuStore.setState(({ requests }) => ({ requests: requests + 1 }));
