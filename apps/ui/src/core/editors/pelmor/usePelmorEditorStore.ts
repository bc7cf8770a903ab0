import type { Editor } from '@tiptap/core';
import { create } from 'zustand';

declare module '@tiptap/core' {
  interface Storage {
    /** Absent in a preview. */
    tabId?: string;
    panelId?: string;
    /** The document's file; it changes when the file is saved for the first time or moved. */
    source?: string | null;
    instanceId?: string;
    /** Makes a draft that holds the ids which blocks got on loading: a link finds only what the file holds. */
    saveIds?: () => void;
  }
}

/** The document editor of the active tab: requests, the outline and plugins work on it. */
interface PelmorEditorStore {
  editor: Editor | null;
  setEditor: (editor: Editor | null) => void;
  filePath: string | null;
  setFilePath: (filePath: string | null) => void;
}

export const usePelmorEditorStore = create<PelmorEditorStore>()((set) => ({
  editor: null,
  setEditor: (editor) => set({ editor }),
  filePath: null,
  setFilePath: (filePath) => set({ filePath }),
}));
