/*
 * Saves the text of a page to disk, whole through writeDocument or in pieces through appendChunk.
 * Both hand it to writeText, go on with the path that comes back, as it can differ from the one
 * asked for, and tell other windows about .pelm files. writeDocument also updates the tab's source
 * and title and stores the window state; appendChunk gets no tab and leaves that alone.
 */
import { basename, join } from 'node:path';
import type { IpcEvent } from '@pelmor/shell';
import { writeText } from '../disk/writeText';
import { gatherPieces } from '../ipc/gatherPieces';
import { windowEventBroadcaster } from '../log/windowEventBroadcaster';
import { shell } from '../shell';
import { deleteAutosave } from '../windows/autosave';
import { layoutHolding, tabsWithDrafts } from '../windows/layout';
import { projectOf } from '../windows/projectOf';
import { pageTasks } from '../windows/unsavedTabs';
import { getAppState, windowManager } from '../windows/windowManager';

/** The watcher is silent about documents that the core writes, but other windows may show them, too. */
function notifyOtherWindows(event: IpcEvent, path: string): void {
  if (!path.endsWith('.pelm')) return;
  const changed = { path, project: projectOf(event) ?? '', watcherId: getAppState(event).id ?? '' };
  windowEventBroadcaster.emitToOthers(event.window, 'document:changed', changed);
}

/** The tab may belong to a project that doesn't show: quitting saves the drafts of all. */
const tabOf = (event: IpcEvent, tabId?: string) =>
  tabsWithDrafts(getAppState(event)).find(({ id }) => id === tabId);

/**
 * Finds the project whose layout is the very object that holds the tab, compared by identity. For
 * a tab that no layout holds, the event's project is taken.
 */
function projectOfTab(event: IpcEvent, tabId = ''): string | null | undefined {
  const state = getAppState(event);
  const holding = layoutHolding(state, [tabId]);
  if (!holding) return projectOf(event);
  return Object.keys(state.directories).find((project) => state.directories[project]?.layout === holding);
}

const projectsOf = (event: IpcEvent) => Object.keys(getAppState(event).directories);

const asDocument = (title: string) => (title.endsWith('.pelm') ? title : `${title}.pelm`);

/** Writes a tab's text. An untitled one gets its file from the user; null when they decline. */
export async function writeDocument(
  event: IpcEvent,
  path: string | null,
  text: string,
  tabId?: string,
  loadedHash?: string,
): Promise<string | null> {
  // An empty path counts as none, just like null, and opens the dialog.
  const chosen = path || (await askForPath(event, tabId));
  if (!chosen) return null;
  const target = await writeText(chosen, text, loadedHash, projectsOf(event));
  notifyOtherWindows(event, target);

  const tab = tabOf(event, tabId);
  if (!tab) return target;
  tab.source = target;
  tab.title = basename(target);
  await windowManager.saveWindowState(getAppState(event).id);
  // Comes last, when the text has its file and the tab's new source is stored: a failure before
  // this keeps the autosave.
  if (!path) await deleteAutosave(tab.id);
  return target;
}

const askForPath = (event: IpcEvent, tabId?: string): Promise<string | null> => {
  const folder = projectOfTab(event, tabId) ?? shell.app.paths.home;
  // A tab titled "idea" is offered as idea.pelm, one without a title as untitled.pelm.
  const title = tabOf(event, tabId)?.title;
  return pageTasks.during(() =>
    shell.dialogs.save(event.window, {
      title: 'Save File',
      defaultPath: join(folder, title ? asDocument(title) : 'untitled.pelm'),
      filters: [{ name: 'Pelmor Files', extensions: ['pelm'] }],
    }),
  );
};

/** The file is replaced when the last piece is here. */
export const appendChunk = (
  event: IpcEvent,
  path: string,
  chunk: string,
  isFirst: boolean,
  isLast: boolean,
  loadedHash?: string,
): Promise<string> =>
  pageTasks.during(async () => {
    const text = gatherPieces(event, path, chunk, { isFirst, isLast });
    // More pieces are to come: nothing is written yet, and the path goes back unchanged.
    if (text === null) return path;
    const target = await writeText(path, text, loadedHash, projectsOf(event));
    notifyOtherWindows(event, target);
    return target;
  });
