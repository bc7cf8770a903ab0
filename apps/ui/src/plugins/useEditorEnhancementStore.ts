import type { Extension } from '@codemirror/state';
import type { SlashGroup } from '@pelmor/sdk/ui';
import type { AnyExtension } from '@tiptap/core';
import { create } from 'zustand';

/**
 * What plugins add to the editors. The lists change many times while plugins load: an editor that is made from
 * them waits for `isInitialized` of `usePluginStore`, or it would read a document without its block types.
 */
export interface EditorEnhancementState {
  pelmorSlashGroups: SlashGroup[];
  pelmorExtensions: AnyExtension[];
  codeEditorExtensions: Extension[];
  addPelmorSlashGroup(group: SlashGroup): void;
  addPelmorExtension(extension: AnyExtension): void;
  removePelmorExtension(name: string): void;
  addCodeEditorExtension(extension: Extension): void;
  removeCodeEditorExtension(extension: Extension): void;
  clearAllExtensions(): void;
}

/** The id of the plugin that an extension of either kind of editor comes from. */
export const extensionOwners = new WeakMap<AnyExtension | Extension, string>();

export const useEditorEnhancementStore = create<EditorEnhancementState>()((set, get) => ({
  pelmorSlashGroups: [],
  pelmorExtensions: [],
  codeEditorExtensions: [],
  addPelmorSlashGroup: (group) => set({ pelmorSlashGroups: [...get().pelmorSlashGroups, group] }),
  addPelmorExtension: (extension) => set({ pelmorExtensions: [...get().pelmorExtensions, extension] }),
  removePelmorExtension: (name) =>
    set({ pelmorExtensions: get().pelmorExtensions.filter((other) => other.name !== name) }),
  addCodeEditorExtension: (extension) =>
    set({ codeEditorExtensions: [...get().codeEditorExtensions, extension] }),
  removeCodeEditorExtension: (extension) =>
    set({ codeEditorExtensions: get().codeEditorExtensions.filter((other) => other !== extension) }),
  clearAllExtensions: () => set({ pelmorSlashGroups: [], pelmorExtensions: [], codeEditorExtensions: [] }),
}));
