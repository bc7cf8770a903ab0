import { basename, dirname, relative, sep } from 'node:path';
import type { FileWatchEvent } from '@pelmor/contract';
import { isTemporaryFileName } from '@pelmor/engine/node';
import { isOwnWrite } from '../disk/ownWrites';
import { appLogger, messageOf } from '../log/appLogger';
import { windowEventBroadcaster } from '../log/windowEventBroadcaster';
import { validateExternalDocChange } from './checkDocument';
import { FolderWatcher } from './folderWatcher';
import { isSuppressedDelete, isSuppressedNew } from './suppressions';

const DEEPEST = 5;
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
  private isClosed = false;

  constructor(
    private readonly project: string,
    private readonly watcherId: string,
    private readonly listeners: ProjectListener[],
  ) {
    appLogger.info('system', 'FileWatcher: startWatching', { project, watcherId });
    this.files = new FolderWatcher(project, {
      depth: DEEPEST,
      // Only what lies below the project counts: it may itself be in a folder called "build".
      // A `.git` is watched itself, without what it holds: it shows when a folder becomes a repository.
      ignored: (path) =>
        this.partsBelow(basename(path) === '.git' ? dirname(path) : path).some(
          (part) => NEVER_WATCHED.has(part) || isTemporaryFileName(part),
        ),
      onAdded: (path, isFolder) => this.appeared(path, !isFolder),
      onChanged: (path) => void this.changed(path),
      onRemoved: (path, isFolder) => this.disappeared(path, !isFolder),
      onReady: () => void this.ready(),
      onError: logWatchFailure,
    });
  }

  close(): void {
    this.isClosed = true;
    for (const part of [this.files, ...this.listeners]) part.close();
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
    this.notify(path, 'changed');
    if (path.endsWith('.pelm')) {
      if (await isOwnWrite(path)) return;
      this.send('document:changed', path);
      this.send('file:changed', path);
      await validateExternalDocChange(path);
    } else if (isProfileFile(path)) {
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
  const isLimit = /EMFILE|ENOSPC/.test((failure as NodeJS.ErrnoException).code ?? '');
  appLogger.warn(
    'system',
    isLimit
      ? 'FileWatcher: EMFILE — too many open files. Run: ulimit -n 65536'
      : `FileWatcher: error — ${messageOf(failure)}`,
  );
}
