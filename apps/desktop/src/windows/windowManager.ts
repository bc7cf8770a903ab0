import { randomUUID } from 'node:crypto';
import { resolve } from 'node:path';
import type { ProjectState, WindowAppState } from '@pelmor/contract';
import type { IpcEvent, ShellWindow } from '@pelmor/shell';
import { appLogger } from '../log/appLogger';
import { windowEventBroadcaster } from '../log/windowEventBroadcaster';
import { openAppWindow } from './appWindow';
import { deleteAutosave } from './autosave';
import { askAndClose } from './closeGuard';
import { initializeState, saveAppState } from './initializeState';
import { createDefaultLayout, panelsOf, tabsWithDrafts } from './layout';
import { holdsTabs, type TakenProject, takeProject } from './takeProject';
import { trackBounds } from './trackBounds';
import { windowFiles } from './windowFiles';

interface OpenWindow {
  window: ShellWindow;
  /** Null while the window is being made ready. */
  state: WindowAppState | null;
  /** The number of the last project that its user chose. */
  choice?: number;
}

type ProjectListener = (windowId: string, project: string | null) => unknown;

const holdsNothing = (state: WindowAppState): boolean =>
  Object.keys(state.directories).length === 0 &&
  panelsOf(state.unsaved.layout).every(({ tabs }) => tabs.length === 0);

/** Who shows what: every open window with its state, and which one was focused last. */
export class WindowManager {
  private readonly open = new Map<string, OpenWindow>();
  /** Newest first, so that after a close the one focused before it is active. */
  private focusOrder: string[] = [];
  /** Grows with all that decides which window has a project: whoever waits sees by it whether that was changed. */
  private changes = 0;
  /** As the window has it that showed it last. */
  private readonly lastShown = new Map<string, ProjectState>();
  private readonly openedListeners: ((window: ShellWindow) => void)[] = [];
  private readonly stateListeners: ((id: string, state: WindowAppState) => unknown)[] = [];
  private readonly shownListeners: ProjectListener[] = [];
  private readonly chosenListeners: ProjectListener[] = [];

  getActiveWindowId = (): string | null => this.focusOrder[0] ?? null;

  setActiveWindowId(id: string): void {
    this.focusOrder = [id, ...this.focusOrder.filter((other) => other !== id)];
  }

  getWindow = (id: string | null | undefined): ShellWindow | null =>
    (id && this.open.get(id)?.window) || null;

  /** The window that menus and pushes without a sender mean. */
  lastFocused = (): ShellWindow | null => this.getWindow(this.getActiveWindowId());

  idOf(window: ShellWindow | null): string | null {
    for (const [id, entry] of this.open) if (entry.window === window) return id;
    return null;
  }

  /** A request acts for the window that sent it; without one, for the last focused. */
  idOfSender = (event?: IpcEvent | null): string | null =>
    this.idOf(event?.window ?? null) ?? this.getActiveWindowId();

  getWindowState(id: string | null = this.getActiveWindowId()): WindowAppState {
    if (!id) throw new Error('No window ID available');
    const entry = this.open.get(id);
    if (!entry) throw new Error(`Window state not found: ${id}`);
    if (!entry.state) throw new Error(`Window state initializing: ${id}`);
    return entry.state;
  }

  getAllWindows = (): { id: string; window: ShellWindow; state: WindowAppState | null }[] =>
    [...this.open].map(([id, entry]) => ({ id, ...entry }));

  async saveWindowState(id: string | null): Promise<void> {
    const state = id && this.open.get(id)?.state;
    if (state) await saveAppState(state, id);
  }

  /** Called for every new window before its page loads. */
  onWindowOpened(listener: (window: ShellWindow) => void): void {
    this.openedListeners.push(listener);
  }

  /** Called, and awaited, once for every window whose state is ready and whose page isn't loaded yet. */
  onStateReady(listener: (id: string, state: WindowAppState) => unknown): void {
    this.stateListeners.push(listener);
  }

  /** Called with the project that a window shows, also a restored one; null when it shows none or has closed. */
  onProjectShown(listener: ProjectListener): void {
    this.shownListeners.push(listener);
  }

  /** Called, and awaited, when the user opens a project in a window or leaves it (null). */
  onProjectChosen(listener: ProjectListener): void {
    this.chosenListeners.push(listener);
  }

  private emitProjectShown(id: string, project: string | null): void {
    const shown = project && this.open.get(id)?.state?.directories[project];
    if (shown) this.lastShown.set(project, shown);
    for (const listener of this.shownListeners) listener(id, project);
  }

  private async emitProjectChosen(id: string, project: string | null): Promise<void> {
    this.emitProjectShown(id, project);
    for (const listener of this.chosenListeners) await listener(id, project);
  }

  async createWindow(
    id: string = randomUUID(),
    { project }: { project?: string } = {},
  ): Promise<ShellWindow> {
    windowFiles.createFolders();
    const saved = windowFiles.readBounds(id);
    // The state is read while the window opens; the page is loaded when both are there.
    const reading = initializeState(id);
    reading.catch(() => {});
    const window = await openAppWindow(saved);
    const entry: OpenWindow = { window, state: null };
    this.open.set(id, entry);
    this.setActiveWindowId(id);
    this.follow(window, id);
    trackBounds(window, id, saved);
    for (const listener of this.openedListeners) listener(window);
    try {
      const state = await reading;
      entry.state = state;
      if (project) await this.setActiveDirectory(id, project);
      else if (state.activeDirectory) this.emitProjectShown(id, state.activeDirectory);
      window.page.on('finishedLoad', () => window.page.send('state:ready'));
      for (const listener of this.stateListeners) await listener(id, state);
    } catch (failure) {
      appLogger.error('state', 'A window has no state', { id }, failure);
      this.forgetWindow(id);
    }
    window.page.load();
    return window;
  }

  private follow(window: ShellWindow, id: string): void {
    window.on('focus', () => {
      this.setActiveWindowId(id);
      window.page.send('window:changed');
    });
    window.on('unresponsive', () => window.close());
    window.on('closed', () => {
      windowEventBroadcaster.unregisterWindow(window);
      const state = this.open.get(id)?.state;
      this.forgetWindow(id);
      // An empty window that was closed beside others has nothing to come back with.
      if (state && this.open.size > 0 && holdsNothing(state)) void windowFiles.forget(id);
    });
  }

  private forgetWindow(id: string): void {
    this.open.delete(id);
    this.changes += 1;
    this.emitProjectShown(id, null);
    this.focusOrder = this.focusOrder.filter((other) => other !== id);
  }

  closeWindow(id: string | null = this.getActiveWindowId()): void {
    this.getWindow(id)?.close();
  }

  /** Its files go only once it has closed: the user may still decide to keep the window. */
  async closeWindowAndDeleteState(id: string | null = this.getActiveWindowId()): Promise<void> {
    const window = this.getWindow(id);
    if (!window || !id) return;
    const { state } = this.open.get(id) ?? {};
    const release = window.on('closed', () => {
      void windowFiles.forget(id);
      // Without their tabs, the drafts would come back as new documents.
      for (const tab of state ? tabsWithDrafts(state) : []) void deleteAutosave(tab.id);
    });
    if (!(await askAndClose(window))) release();
  }

  windowsShowing(path: string): ShellWindow[] {
    const wanted = resolve(path);
    return this.getAllWindows()
      .filter(({ state }) => state?.activeDirectory && resolve(state.activeDirectory) === wanted)
      .map(({ window }) => window);
  }

  /** Brings forward the window that shows a project. */
  focusWindowByProject(path: string): boolean {
    const [window] = path ? this.windowsShowing(path) : [];
    if (!window) return false;
    if (window.isMinimized()) window.restore();
    window.show();
    window.focus();
    return true;
  }

  /**
   * Notes that a window's user chooses a project or leaves it, before anything is waited for. The function says whether
   * that still is what they chose last.
   */
  beginChoice(id: string | null): () => boolean {
    this.changes += 1;
    const choice = this.changes;
    const entry = id ? this.open.get(id) : undefined;
    if (entry) entry.choice = choice;
    return () => id !== null && this.open.get(id)?.choice === choice;
  }

  /**
   * Makes a folder the project that a window shows. A project has its tabs and drafts in one window: what another had
   * open of it comes along. False when the user has made another choice meanwhile, or another window shows the project.
   */
  async setActiveDirectory(
    id: string | null,
    path?: string,
    isLastChoice = this.beginChoice(id),
  ): Promise<boolean> {
    const state = this.getWindowState(id);
    const given = path ?? state.activeDirectory;
    if (!given) return false;
    // One spelling: a slash at the end would make it another project, with tabs of its own.
    const project = resolve(given);
    const window = this.getWindow(state.id);
    let taken: TakenProject | undefined;
    let changes = 0;
    const isOutdated = () => changes !== this.changes;
    // The other window's page may be saving for long. Its user may come back to the project until then.
    do {
      await taken?.discard();
      if (!isLastChoice()) return false;
      if (this.windowsShowing(project).some((other) => other !== window)) {
        this.focusWindowByProject(project);
        return false;
      }
      changes = this.changes;
      taken = holdsTabs(state.directories[project])
        ? undefined
        : await takeProject(project, state, this.getAllWindows(), isOutdated);
    } while (isOutdated());
    this.changes += 1;
    const entry = taken?.move() ?? state.directories[project] ?? { layout: createDefaultLayout() };
    const last = this.lastShown.get(project) ?? entry;
    state.directories[project] = last === entry ? entry : { ...last, layout: entry.layout };
    state.directories[project].hidden = false;
    state.activeDirectory = project;
    if (taken?.drafts.length) window?.page.send('drafts:arrived', taken.drafts);
    await this.saveWindowState(state.id);
    await taken?.letGo();
    return this.announce(state, project);
  }

  /** The window goes on without a project; the one it showed keeps its tabs. */
  async leaveProject(id: string | null): Promise<boolean> {
    this.beginChoice(id);
    const state = this.getWindowState(id);
    state.activeDirectory = '';
    await this.saveWindowState(state.id);
    return this.announce(state, null);
  }

  /** Unless the window has gone on while its state was saved. */
  private async announce(state: WindowAppState, project: string | null): Promise<boolean> {
    const isShown = () => state.activeDirectory === (project ?? '');
    if (state.id && this.open.has(state.id) && isShown()) await this.emitProjectChosen(state.id, project);
    return isShown();
  }
}

export const windowManager = new WindowManager();

/** The state of the window whose page asked. */
export const getAppState = (event?: IpcEvent | null): WindowAppState => {
  const id = windowManager.idOfSender(event);
  if (!id) throw new Error('App state not yet initialized');
  return windowManager.getWindowState(id);
};
