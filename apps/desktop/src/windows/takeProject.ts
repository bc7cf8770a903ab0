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

interface TakenProject {
  entry: ProjectState;
  /** What was typed into its tabs, for a page that is already there. */
  drafts: ArrivedDraft[];
  /** Ends it in the other window, once the new one has saved it: a crash in between leaves it in both. */
  letGo: () => Promise<void>;
}

export const holdsTabs = (entry: ProjectState | undefined): boolean =>
  panelsOf(entry?.layout).some(({ tabs }) => tabs.length > 0);

/** The page of an open window still knows the tabs' ids, and its texts for them grow old: here they get new ones. */
async function takeFrom(id: string, state: WindowAppState, entry: ProjectState, project: string) {
  const taken: TakenProject = {
    entry: structuredClone(entry),
    drafts: [],
    async letGo() {
      state.directories[project] = { ...entry, layout: createDefaultLayout() };
      await saveAppState(state, id);
      for (const { id: tabId } of panelsOf(entry.layout).flatMap(({ tabs }) => tabs.filter(hasDraftCopies)))
        await deleteAutosave(tabId);
    },
  };
  for (const panel of panelsOf(taken.entry.layout)) {
    for (const tab of panel.tabs.filter(hasDraftCopies)) {
      const draft = await readAutosave(tab);
      const isActive = panel.activeTabId === tab.id;
      tab.id = randomUUID();
      if (isActive) panel.activeTabId = tab.id;
      if (!draft) continue;
      await writeAutosave(tab, draft);
      taken.drafts.push({ tabId: tab.id, ...draft });
    }
  }
  return taken;
}

/** What another window had open of a project, an open window's first. It goes to the one that now shows the project. */
export async function takeProject(
  project: string,
  taker: WindowAppState,
  windows: OpenWindow[],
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
    const entry = state.directories[project];
    if (entry && holdsTabs(entry)) return takeFrom(id, state, entry, project);
  }
  const isOpen = new Set(windows.map(({ id }) => id));
  for (const id of windowFiles.savedIds().filter((saved) => !isOpen.has(saved))) {
    const stored = await readJsonOrSetAside(windowFiles.state(id));
    const state = stored === undefined ? null : toAppState(stored);
    const entry = state?.directories[project];
    if (state && entry && holdsTabs(entry)) return takeFrom(id, state, entry, project);
  }
  return undefined;
}
