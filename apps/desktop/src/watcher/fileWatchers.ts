import { setTimeout as wait } from 'node:timers/promises';
import { appLogger, messageOf } from '../log/appLogger';
import { beforeQuit } from '../windows/quitGuard';
import { windowManager } from '../windows/windowManager';
import { type ProjectListener, ProjectWatcher } from './projectWatcher';

/** One watcher a window, on the project that it shows. */
const watchers = new Map<string, { watcher: ProjectWatcher; project: string }>();
/** Folders that each window shows, for a watcher that doesn't run yet. */
const shown = new Map<string, Set<string>>();
/** What each window was last sent to: a watcher takes a moment to close, and the next change may come first. */
const wanted = new Map<string, string | null>();

type ListenerFactory = (project: string, windowId: string) => ProjectListener;
const listenerFactories: ListenerFactory[] = [];

/** `create` is called whenever a window's project begins to be watched. */
export const onProjectWatched = (create: ListenerFactory): void => {
  listenerFactories.push(create);
};

export async function stopFileWatcher(windowId: string): Promise<void> {
  const running = watchers.get(windowId);
  wanted.delete(windowId);
  shown.delete(windowId);
  watchers.delete(windowId);
  running?.watcher.close();
}

/** Looking at a large project for the first time keeps the disk busy; what the window shows first is read before. */
const START_DELAY = 400;

/** Follows a window to another project, or to none. */
export async function updateFileWatcher(project: string | null, windowId: string): Promise<void> {
  if (watchers.get(windowId)?.project === project) return;
  appLogger.info('system', 'FileWatcher: updateFileWatcher', { project, windowId });
  try {
    const stopped = stopFileWatcher(windowId);
    wanted.set(windowId, project);
    await stopped;
    if (project) await wait(START_DELAY, undefined, { ref: false });
    if (!project || watchers.has(windowId) || wanted.get(windowId) !== project) return;
    const listeners = listenerFactories.map((create) => create(project, windowId));
    const watcher = new ProjectWatcher(project, windowId, listeners);
    watchers.set(windowId, { watcher, project });
    for (const folder of shown.get(windowId) ?? []) watcher.watchFurther(folder);
  } catch (failure) {
    appLogger.warn('system', 'FileWatcher: init error', { error: messageOf(failure), path: project });
  }
}

/** What a window shows of a folder stays true, however deep that lies in its project. */
export function watchShownFolder(folder: string, windowId: string | null): void {
  if (!windowId) return;
  const running = watchers.get(windowId);
  if (running) running.watcher.watchFurther(folder);
  else shown.set(windowId, (shown.get(windowId) ?? new Set()).add(folder));
}

export const closeAllFileWatchers = async (): Promise<void> => {
  await Promise.all([...wanted.keys()].map(stopFileWatcher));
};

/** From here on, every window's project is watched while it is shown. */
export function watchShownProjects(): void {
  windowManager.onProjectShown((windowId, project) => void updateFileWatcher(project, windowId));
  beforeQuit(closeAllFileWatchers);
}
