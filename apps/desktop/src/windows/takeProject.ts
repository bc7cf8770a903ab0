import { randomUUID } from 'node:crypto';
import { type ArrivedDraft, hasDraftCopies, type ProjectState, type WindowAppState } from '@pelmor/contract';
import type { ShellWindow } from '@pelmor/shell';
import { readJsonOrSetAside } from '../storage/jsonFile';
import { deleteAutosave, readAutosave, writeAutosave } from './autosave';
import { toAppState } from './defaultState';
import { saveAppState } from './initializeState';
import { createDefaultLayout, panelsOf } from './layout';
import { queryUnsavedTabs } from './unsavedTabs';
import { windowFiles } from './windowFiles';

interface OpenWindow {
  id: string;
  window: ShellWindow;
  state: WindowAppState | null;
}

/** Copies of what was typed into a project's tabs are ready; nothing else has changed yet. */
export interface TakenProject {
  /** For a page that is already there. */
  drafts: ArrivedDraft[];
  /** Takes the project out of the other window's state, as it is by now. */
  move(): ProjectState;
  /** Ends it on disk, once the new window has saved it: a crash in between leaves it in both. */
  letGo(): Promise<void>;
  /** Instead of both. */
  discard(): Promise<void>;
}

export const holdsTabs = (entry: ProjectState | undefined): boolean =>
  panelsOf(entry?.layout).some(({ tabs }) => tabs.length > 0);

/** The page of an open window still knows the tabs' ids, and its texts for them grow old: here they get new ones. */
async function takeFrom(id: string, state: WindowAppState, project: string): Promise<TakenProject> {
  const ids = new Map<string, string>();
  const drafts: ArrivedDraft[] = [];
  const deleteCopies = async (tabIds: Iterable<string>) => {
    for (const tabId of tabIds) await deleteAutosave(tabId);
  };
  for (const tab of panelsOf(state.directories[project]?.layout).flatMap(({ tabs }) => tabs)) {
    if (!hasDraftCopies(tab)) continue;
    const tabId = randomUUID();
    const draft = await readAutosave(tab);
    ids.set(tab.id, tabId);
    if (!draft) continue;
    await writeAutosave({ ...tab, id: tabId }, draft);
    drafts.push({ tabId, ...draft });
  }
  return {
    drafts,
    move() {
      const entry = structuredClone(state.directories[project]) ?? { layout: createDefaultLayout() };
      for (const panel of panelsOf(entry.layout)) {
        panel.activeTabId = ids.get(panel.activeTabId ?? '') ?? panel.activeTabId;
        for (const tab of panel.tabs) tab.id = ids.get(tab.id) ?? tab.id;
      }
      state.directories[project] = { ...entry, layout: createDefaultLayout() };
      return entry;
    },
    async letGo() {
      await saveAppState(state, id);
      await deleteCopies(ids.keys());
    },
    discard: () => deleteCopies(ids.values()),
  };
}

/** What another window had open of a project, an open window's first. It goes to the one that now shows the project. */
export async function takeProject(
  project: string,
  taker: WindowAppState,
  windows: OpenWindow[],
  isOutdated: () => boolean,
): Promise<TakenProject | undefined> {
  for (const { id, window, state } of windows) {
    if (
      !state ||
      state === taker ||
      state.activeDirectory === project ||
      !holdsTabs(state.directories[project])
    )
      continue;
    // Before it answers, its page has had a copy made of what was typed last.
    await queryUnsavedTabs([window]);
    if (isOutdated()) return undefined;
    if (holdsTabs(state.directories[project])) return takeFrom(id, state, project);
  }
  const isOpen = new Set(windows.map(({ id }) => id));
  for (const id of windowFiles.savedIds().filter((saved) => !isOpen.has(saved))) {
    const stored = await readJsonOrSetAside(windowFiles.state(id));
    const state = stored === undefined ? null : toAppState(stored);
    if (state && holdsTabs(state.directories[project])) return takeFrom(id, state, project);
  }
  return undefined;
}
