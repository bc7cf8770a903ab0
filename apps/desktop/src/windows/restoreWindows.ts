import { normalize } from 'node:path';
import type { WindowAppState } from '@pelmor/contract';
import { pathExists } from '../files/pathExists';
import { appLogger } from '../log/appLogger';
import type { RestoreMode } from '../startup/restoreFlag';
import { readJsonOrSetAside } from '../storage/jsonFile';
import { listAutosaveIds } from './autosave';
import { isValidAppState, mergeIntoDefaultState } from './defaultState';
import { documentTabs } from './layout';
import { windowFiles } from './windowFiles';
import { windowManager } from './windowManager';

let running = false;

interface SavedWindow {
  id: string;
  state: WindowAppState;
}

/** Opens the windows of the last session. A second call while one runs does nothing. */
export async function loadAllWindows(mode: RestoreMode = 'all'): Promise<void> {
  if (running) return;
  running = true;
  try {
    windowFiles.createFolders();
    windowFiles.removeOrphans();
    const open = new Set(windowManager.getAllWindows().flatMap(({ state }) => projectOf(state)));
    const kept = chooseByMode(await readSaved(), mode);
    for (const { id, state } of kept) {
      const [project] = projectOf(state);
      if (project && open.has(project)) void forget({ id, state });
      else if (await restore(id)) open.add(project ?? id);
    }
    if (windowManager.getAllWindows().length === 0) await windowManager.createWindow();
    else windowManager.getWindow(kept[0]?.id)?.focus();
  } finally {
    running = false;
  }
}

const projectOf = (state: WindowAppState | null): string[] =>
  state?.activeDirectory ? [normalize(state.activeDirectory)] : [];

/** What can be shown now. A folder that is missing just now may be back at the next start. */
async function readSaved(): Promise<SavedWindow[]> {
  const isOpen = (id: string) => windowManager.getWindow(id) !== null;
  const saved = await Promise.all(
    windowFiles
      .savedIds()
      .filter((id) => !isOpen(id))
      .map(async (id) => ({ id, state: await readJsonOrSetAside(windowFiles.state(id)) })),
  );
  const usable = saved
    .filter(({ state }) => state !== undefined)
    .map(({ id, state }) => ({ id, state: isValidAppState(state) ? state : mergeIntoDefaultState(state) }));
  const folders = await Promise.all(
    usable.map(({ state }) => !state.activeDirectory || pathExists(state.activeDirectory)),
  );
  return usable.filter((_, index) => folders[index]);
}

function chooseByMode(saved: SavedWindow[], mode: RestoreMode): SavedWindow[] {
  const kept = { all: saved.length, last: 1, none: 0 }[mode];
  for (const window of saved.slice(kept)) void forget(window);
  return saved.slice(0, kept);
}

/** A window with drafts is only left closed: nobody was asked about them. */
async function forget({ id, state }: SavedWindow): Promise<void> {
  const drafts = await listAutosaveIds();
  const hasDraft = documentTabs(state).some((tab) => !tab.source || drafts.includes(tab.id));
  if (!hasDraft) await windowFiles.forget(id);
}

async function restore(id: string): Promise<boolean> {
  try {
    await windowManager.createWindow(id);
    return true;
  } catch (failure) {
    appLogger.error('state', 'A window could not be restored', { id }, failure);
    return false;
  }
}
