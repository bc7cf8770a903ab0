import { create } from 'zustand';

/** Whether Source Control asks for an address in a project without a repository. */
export const useCloneFormStore = create(() => ({ isOpen: false }));
