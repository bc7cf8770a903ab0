import { realpath } from 'node:fs/promises';
import { resolve } from 'node:path';
import type { WindowAppState } from '@pelmor/contract';
import type { ShellWindow } from '@pelmor/shell';
import { appLogger } from '../log/appLogger';
import { readJsonOrSetAside } from '../storage/jsonFile';
import { listAutosaveIds } from './autosave';
import { toAppState } from './defaultState';
import { tabsWithDrafts } from './layout';
import type { RestoreMode } from './restoreFlag';
import { windowFiles } from './windowFiles';
import { windowManager } from './windowManager';

let running = false;

interface SavedWindow {
  id: string;
  state: WindowAppState;
}

/** Each window comes to the front when it first shows, so the slowest would stay there. */
export function keepInFront(window: ShellWindow | null): void {
  const focus = () => void (window?.isDestroyed() || window?.focus());
  focus();
  for (const { window: other } of windowManager.getAllWindows()) {
    if (other !== window && !other.isVisible()) other.on('readyToShow', focus);
  }
}

/** Opens the windows of the last session. A second call while one runs does nothing. */
export async function loadAllWindows(mode: RestoreMode = 'all'): Promise<void> {
  if (running) return;
  running = true;
  try {
    windowFiles.createFolders();
    windowFiles.removeOrphans();
    const open = new Set(windowManager.getAllWindows().flatMap(({ state }) => projectOf(state)));
    const drafts = new Set(await listAutosaveIds());
    const holdsDraft = ({ state }: SavedWindow) => tabsWithDrafts(state).some(({ id }) => drafts.has(id));
    const saved = await readSaved();
    const most = { all: saved.length, last: 1, none: 0 }[mode];
    // What was typed before a crash comes back whatever the setting: nobody was asked about it.
    const kept = saved.filter((window, index) => index < most || holdsDraft(window));
    for (const window of saved) if (!kept.includes(window)) void windowFiles.forget(window.id);
    for (const { id, state } of kept) {
      const [project] = projectOf(state);
      if (project && open.has(project) && !holdsDraft({ id, state })) void windowFiles.forget(id);
      else if (await restore(id)) open.add(project ?? id);
    }
    if (windowManager.getAllWindows().length === 0) await windowManager.createWindow();
    else keepInFront(windowManager.getWindow(kept[0]?.id));
  } finally {
    running = false;
  }
}

/**
 * For a start that is asked to open something else. Whoever quits decides about what was typed into files, so their
 * drafts are left only by a crash.
 */
export async function loadWindowsAfterCrash(): Promise<void> {
  const drafts = new Set(await listAutosaveIds());
  if (drafts.size === 0) return;
  windowFiles.createFolders();
  for (const { id, state } of await readSaved()) {
    if (tabsWithDrafts(state).some((tab) => tab.source && drafts.has(tab.id))) await restore(id);
  }
}

/** Brings back the window that showed a project last, with its tabs and drafts. */
export async function reopenProject(path: string): Promise<boolean> {
  windowFiles.createFolders();
  const wanted = await realPathOf(path);
  for (const { id, state } of await readSaved()) {
    const [project] = projectOf(state);
    if (project && (await realPathOf(project)) === wanted) return restore(id, project);
  }
  return false;
}

const realPathOf = (path: string): Promise<string> => realpath(path).catch(() => resolve(path));

const projectOf = (state: WindowAppState | null): string[] =>
  state?.activeDirectory ? [resolve(state.activeDirectory)] : [];

/** Also those whose folder is missing: they hold tabs and drafts of other projects, and their explorer says so. */
async function readSaved(): Promise<SavedWindow[]> {
  const isOpen = (id: string) => windowManager.getWindow(id) !== null;
  const saved = await Promise.all(
    windowFiles
      .savedIds()
      .filter((id) => !isOpen(id))
      .map(async (id) => ({ id, state: await readJsonOrSetAside(windowFiles.state(id)) })),
  );
  return saved
    .filter(({ state }) => state !== undefined)
    .map(({ id, state }) => ({ id, state: toAppState(state) }));
}

async function restore(id: string, project?: string): Promise<boolean> {
  try {
    await windowManager.createWindow(id, { project });
    return true;
  } catch (failure) {
    appLogger.error('state', 'A window could not be restored', { id }, failure);
    return false;
  }
}
