/*
 * Watches one project for one window and turns settled changes on disk into notices. One
 * `FolderWatcher` covers the project down to five levels, and extra ones cover shown folders
 * outside that reach; all report through the same callbacks. A report goes first to the listeners
 * and then, unless a suppression or an own write holds it back, to the pages as events on
 * channels. Whoever creates a watcher must close it, which also closes the listeners it was given.
 */
import { basename, dirname, isAbsolute, relative, sep } from 'node:path';
import type { FileWatchEvent } from '@pelmor/contract';
import { isTemporaryFileName } from '@pelmor/engine/node';
import { isOwnWrite } from '../disk/ownWrites';
import { appLogger, messageOf } from '../log/appLogger';
import { windowEventBroadcaster } from '../log/windowEventBroadcaster';
import { validateExternalDocChange } from './checkDocument';
import { FolderWatcher } from './folderWatcher';
import { isSuppressedDelete, isSuppressedNew } from './suppressions';

const DEEPEST = 5;
const MOST_FURTHER_FOLDERS = 200;
const NEVER_WATCHED = new Set([
  'node_modules',
  'dist',
  'build',
  'out',
  '.cache',
  '.next',
  '.nuxt',
  '.turbo',
  '.svelte-kit',
  'coverage',
  '__pycache__',
  '.pytest_cache',
  '.git',
]);

type WatchedChannel =
  'file:new' | 'file:changed' | 'file:delete' | 'env:changed' | 'pelmor:yaml-changed' | 'document:changed';

/**
 * `.env` and `.env.local` match, `.envrc` and `prod.env` don't: the name must end after `.env` or
 * go on with a dot.
 */
const isEnvironmentFile = (path: string) => /^\.env(\.|$)/.test(basename(path));
const isProfileFile = (path: string) => path.includes(`${sep}.pelmor${sep}`) && path.endsWith('.yaml');

export type PathChange = 'added' | 'changed' | 'removed';

/** What a feature keeps for one watched project. */
export interface ProjectListener {
  onReady(): Promise<void>;
  /** Also for the core's own writes and deletes, which pages don't get. */
  onChange(path: string, change: PathChange): void;
  close(): void;
}

/** Turns what other programs change in one window's project into events for the pages. */
export class ProjectWatcher {
  private readonly files: FolderWatcher;
  /** Folders out of its reach that somebody looks at. */
  private readonly further = new Map<string, FolderWatcher>();
  private isClosed = false;

  constructor(
    private readonly project: string,
    private readonly watcherId: string,
    private readonly listeners: ProjectListener[],
  ) {
    appLogger.info('system', 'FileWatcher: startWatching', { project, watcherId });
    // Field initializers run before this body, so `reports` is already set although it stands
    // below. `onReady` can't come before `files` is assigned, since the folder watcher awaits the
    // disk first.
    this.files = new FolderWatcher(project, {
      ...this.reports,
      depth: DEEPEST,
      ignored: (path) => this.isIgnored(path),
      onReady: () => void this.ready(),
    });
  }

  private readonly reports = {
    onAdded: (path: string, isFolder: boolean) => this.appeared(path, !isFolder),
    onChanged: (path: string) => void this.changed(path),
    onRemoved: (path: string, isFolder: boolean) => this.disappeared(path, !isFolder),
    onError: logWatchFailure,
  };

  /** Watches a folder of the project that is too deep, or in one like "build", since it is shown all the same. */
  watchFurther(folder: string): void {
    const below = relative(this.project, folder);
    if (this.isClosed || below.startsWith('..') || isAbsolute(below) || this.further.has(folder)) return;
    // `1/2/3/4/5` is already read by `files`, while `1/2/3/4/5/6` has six parts and gets a watcher
    // of its own. An ignored folder gets one at any depth.
    if (!this.isIgnored(folder) && (below === '' || below.split(sep).length <= DEEPEST)) return;
    const watcher = new FolderWatcher(folder, {
      ...this.reports,
      depth: 0,
      // `isIgnored` would drop everything in a folder below `build`, so only temporary names are
      // left out here.
      ignored: (path) => isTemporaryFileName(basename(path)),
    });
    this.further.set(folder, watcher);
    // A `Map` keeps the order of insertion, so the first key is the folder added longest ago, even
    // if it was shown again since. Adding the 201st closes that one, and 200 stay.
    const [oldest = ''] = this.further.keys();
    if (this.further.size <= MOST_FURTHER_FOLDERS) return;
    this.further.get(oldest)?.close();
    this.further.delete(oldest);
  }

  close(): void {
    // Set first: `ready` may still be waiting for listeners and must send nothing afterwards, and
    // `watchFurther` must open nothing more.
    this.isClosed = true;
    for (const part of [this.files, ...this.further.values(), ...this.listeners]) part.close();
  }

  /**
   * Only what lies below the project counts: it may itself be in a folder called "build". A `.git` is watched itself,
   * without what it holds: it shows when a folder becomes a repository.
   */
  private isIgnored(path: string): boolean {
    // `api/node_modules/x` is ignored for its middle part. `.git` is judged by its parent folder,
    // while `.git/index` keeps `.git` among its parts and is ignored.
    return this.partsBelow(basename(path) === '.git' ? dirname(path) : path).some(
      (part) => NEVER_WATCHED.has(part) || isTemporaryFileName(part),
    );
  }

  private async ready(): Promise<void> {
    appLogger.info('system', 'FileWatcher: ready — adding git/env paths', { project: this.project });
    await Promise.all(this.listeners.map((listener) => listener.onReady()));
    // Changes made before the watch began raised no event.
    if (!this.isClosed) windowEventBroadcaster.emitEvent('files:tree:changed');
  }

  private partsBelow(path: string): string[] {
    return relative(this.project, path).split(sep);
  }

  private event(path: string): FileWatchEvent {
    return { path, project: this.project, watcherId: this.watcherId };
  }

  private send(channel: WatchedChannel, path: string, type?: FileWatchEvent['type']): void {
    appLogger.debug('system', `FileWatcher: ${channel}`, { path });
    windowEventBroadcaster.emitEvent(channel, { ...this.event(path), ...(type && { type }) });
  }

  private appeared(path: string, isFile: boolean): void {
    this.notify(path, 'added');
    if (isSuppressedNew(path)) return;
    this.send('file:new', path, isFile ? 'file' : 'folder');
    if (isFile && isEnvironmentFile(path)) this.send('env:changed', path);
  }

  private disappeared(path: string, isFile: boolean): void {
    this.notify(path, 'removed');
    if (isSuppressedDelete(path)) return;
    this.send('file:delete', path, isFile ? 'file' : 'folder');
    if (isFile && isEnvironmentFile(path)) this.send('env:changed', path);
  }

  private async changed(path: string): Promise<void> {
    // Listeners are told before the first `await`, so waiting for `isOwnWrite` neither delays nor
    // silences them.
    this.notify(path, 'changed');
    if (path.endsWith('.pelm')) {
      if (await isOwnWrite(path)) return;
      this.send('document:changed', path);
      this.send('file:changed', path);
      await validateExternalDocChange(path);
    } else if (isProfileFile(path)) {
      // Comes before the environment check: `.pelmor/.env.yaml` fits both and counts as a profile.
      this.send('pelmor:yaml-changed', path);
      this.send('file:changed', path);
    } else if (isEnvironmentFile(path)) {
      this.send('env:changed', path);
    } else {
      this.send('file:changed', path);
    }
  }

  private notify(path: string, change: PathChange): void {
    for (const listener of this.listeners) listener.onChange(path, change);
  }
}

export function logWatchFailure(failure: unknown): void {
  // On Linux, ENOSPC can also mean that the user's limit of inotify watches is reached, not just a
  // full disk.
  const isLimit = /EMFILE|ENOSPC/.test((failure as NodeJS.ErrnoException).code ?? '');
  appLogger.warn(
    'system',
    isLimit
      ? 'FileWatcher: EMFILE — too many open files. Run: ulimit -n 65536'
      : `FileWatcher: error — ${messageOf(failure)}`,
  );
}
