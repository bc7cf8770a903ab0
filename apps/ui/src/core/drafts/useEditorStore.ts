/*
 * Keeps what the editors share, by tab id: drafts, scroll positions, functions that read the file
 * again, and which editors have focus. Each change puts a new record or set in place of the one it
 * touches and leaves the others alone, so a subscriber can tell by reference what changed.
 * Auto-save relies on this: it passes over updates that left `unsaved` the same object, and then
 * looks at ids and texts.
 */
import { create } from 'zustand';

type Reload = () => void | Promise<void>;

/** What every editor keeps for its tab, by tab id. A tab is unsaved while it has a draft here. */
interface EditorStore {
  /** Drafts: always the text that the file will hold. */
  unsaved: Record<string, string>;
  setUnsaved: (tabId: string, text: string) => void;
  clearUnsaved: (tabId: string) => void;
  scrollPositions: Record<string, number>;
  setScrollPosition: (tabId: string, position: number) => void;
  getScrollPosition: (tabId: string) => number;
  clearScrollPosition: (tabId: string) => void;
  /** Reads a tab's file again, unless the tab has a draft. */
  reloadFunctions: Record<string, Reload>;
  registerReload: (tabId: string, reload: Reload) => void;
  unregisterReload: (tabId: string) => void;
  /** Reads it again even then. */
  forceReloadFunctions: Record<string, Reload>;
  registerForceReload: (tabId: string, reload: Reload) => void;
  unregisterForceReload: (tabId: string) => void;
  focusedTabIds: Set<string>;
  setEditorFocused: (tabId: string) => void;
  setEditorBlurred: (tabId: string) => void;
}

/**
 * Copies the record even when the key isn't in it, so clearing an absent entry still counts as a
 * change for whoever compares references.
 */
export function without<Value>(record: Record<string, Value>, key: string): Record<string, Value> {
  const { [key]: _removed, ...rest } = record;
  return rest;
}

export const useEditorStore = create<EditorStore>()((set, get) => ({
  unsaved: {},
  setUnsaved: (tabId, text) => set(({ unsaved }) => ({ unsaved: { ...unsaved, [tabId]: text } })),
  // The key itself has to go: auto-save takes every id in this record for a tab that waits to be
  // saved.
  clearUnsaved: (tabId) => set(({ unsaved }) => ({ unsaved: without(unsaved, tabId) })),
  scrollPositions: {},
  setScrollPosition: (tabId, position) =>
    set(({ scrollPositions }) => ({ scrollPositions: { ...scrollPositions, [tabId]: position } })),
  getScrollPosition: (tabId) => get().scrollPositions[tabId] ?? 0,
  clearScrollPosition: (tabId) =>
    set(({ scrollPositions }) => ({ scrollPositions: without(scrollPositions, tabId) })),
  reloadFunctions: {},
  registerReload: (tabId, reload) =>
    set(({ reloadFunctions }) => ({ reloadFunctions: { ...reloadFunctions, [tabId]: reload } })),
  // Goes by id alone and removes whichever function was registered last, so an editor has to
  // unregister before its successor registers.
  unregisterReload: (tabId) =>
    set(({ reloadFunctions }) => ({ reloadFunctions: without(reloadFunctions, tabId) })),
  forceReloadFunctions: {},
  registerForceReload: (tabId, reload) =>
    set(({ forceReloadFunctions }) => ({
      forceReloadFunctions: { ...forceReloadFunctions, [tabId]: reload },
    })),
  unregisterForceReload: (tabId) =>
    set(({ forceReloadFunctions }) => ({ forceReloadFunctions: without(forceReloadFunctions, tabId) })),
  focusedTabIds: new Set(),
  setEditorFocused: (tabId) =>
    set(({ focusedTabIds }) => ({ focusedTabIds: new Set(focusedTabIds).add(tabId) })),
  setEditorBlurred: (tabId) =>
    set(({ focusedTabIds }) => {
      // Deleting from the current set would keep its reference, and selectors would see no change.
      const rest = new Set(focusedTabIds);
      rest.delete(tabId);
      return { focusedTabIds: rest };
    }),
}));
