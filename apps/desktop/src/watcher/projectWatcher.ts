import { basename, dirname, join, relative, resolve, sep } from 'node:path';
import type { FileWatchEvent } from '@pelmor/contract';
import { isTemporaryFileName } from '@pelmor/engine/node';
import { clearFileTreeCache } from '../files/fileTree';
import { isOwnWrite } from '../files/ownWrites';
import { ensurePelmorGitignore } from '../git/gitignore';
import { getCachedIsRepo, invalidateGitCache } from '../git/gitStatusCache';
import { gitFolderOf } from '../git/repositories';
import { git } from '../git/runGit';
import { appLogger, messageOf } from '../log/appLogger';
import { windowEventBroadcaster } from '../log/windowEventBroadcaster';
import { validateExternalDocChange } from './checkDocument';
import { FolderWatcher } from './folderWatcher';
import { isSuppressedDelete, isSuppressedNew } from './suppressions';

const DEEPEST = 5;
const GIT_QUIET_FOR = 500;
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

/** Turns what other programs change in one window's project into events for the pages. */
export class ProjectWatcher {
  private readonly files: FolderWatcher;
  private gitFolders: FolderWatcher[] = [];
  private gitTimer: NodeJS.Timeout | undefined;
  private isClosed = false;

  constructor(
    private readonly project: string,
    private readonly watcherId: string,
    private repository: string,
  ) {
    appLogger.info('system', 'FileWatcher: startWatching', { project, watcherId });
    this.files = new FolderWatcher(project, {
      depth: DEEPEST,
      // Only what lies below the project counts: it may itself be in a folder called "build".
      ignored: (path) =>
        path !== this.ownGitFolder &&
        this.partsBelow(path).some((part) => NEVER_WATCHED.has(part) || isTemporaryFileName(part)),
      onAdded: (path, isFolder) => this.appeared(path, !isFolder),
      onChanged: (path) => void this.changed(path),
      onRemoved: (path, isFolder) => this.disappeared(path, !isFolder),
      onReady: () => void this.ready(),
      onError: report,
    });
  }

  close(): void {
    this.isClosed = true;
    clearTimeout(this.gitTimer);
    for (const folder of [this.files, ...this.gitFolders]) folder.close();
  }

  /** Follows the repository that the window works with: a nested one has a git folder of its own. */
  async watchRepository(repository: string): Promise<void> {
    this.repository = repository;
    const folders = await gitFoldersOf(repository).catch(() => null);
    if (this.isClosed || repository !== this.repository) return;
    for (const folder of this.gitFolders) folder.close();
    const tell = (path: string) => this.gitChanged(path);
    this.gitFolders = (folders ?? []).map(
      ({ folder, names }) =>
        new FolderWatcher(folder, {
          ignored: (path) =>
            !names.includes(relative(folder, path).split(sep)[0] ?? '') || path.endsWith('.lock'),
          onAdded: tell,
          onChanged: tell,
          onRemoved: tell,
          onError: report,
        }),
    );
  }

  private async ready(): Promise<void> {
    appLogger.info('system', 'FileWatcher: ready — adding git/env paths', { project: this.project });
    await this.watchRepository(this.repository);
    if (this.isClosed) return;
    // What changed before it watched was not told.
    clearFileTreeCache();
    windowEventBroadcaster.emitEvent('files:tree:changed');
    if (!(await getCachedIsRepo(this.project))) return;
    await ensurePelmorGitignore(this.project).catch((failure) =>
      appLogger.warn('git', 'The .gitignore could not be brought up to date', messageOf(failure)),
    );
  }

  /** Watched itself, without what it holds: it tells when the project becomes a repository. */
  private get ownGitFolder(): string {
    return join(this.project, '.git');
  }

  private partsBelow(path: string): string[] {
    return relative(this.project, path).split(sep);
  }

  private event(path: string): FileWatchEvent {
    return { path, project: this.project, watcherId: this.watcherId };
  }

  private send(channel: WatchedChannel, path: string, type?: FileWatchEvent['type']): void {
    appLogger.debug('system', `FileWatcher: ${channel}`, { path });
    if (channel === 'file:new' || channel === 'file:delete') clearFileTreeCache();
    windowEventBroadcaster.emitEvent(channel, { ...this.event(path), ...(type && { type }) });
  }

  private appeared(path: string, isFile: boolean): void {
    this.dropMarks();
    if (isSuppressedNew(path)) return;
    if (isFile) this.followIgnoreFile(path);
    if (path === this.ownGitFolder) this.followNewRepository();
    this.send('file:new', path, isFile ? 'file' : 'folder');
    if (isFile && isEnvironmentFile(path)) this.send('env:changed', path);
  }

  private disappeared(path: string, isFile: boolean): void {
    this.dropMarks();
    if (isSuppressedDelete(path)) return;
    if (isFile) this.followIgnoreFile(path);
    this.send('file:delete', path, isFile ? 'file' : 'folder');
    if (isFile && isEnvironmentFile(path)) this.send('env:changed', path);
  }

  private async changed(path: string): Promise<void> {
    this.dropMarks();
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
      this.followIgnoreFile(path);
      this.send('file:changed', path);
    }
  }

  private followNewRepository(): void {
    clearTimeout(this.gitTimer);
    this.gitTimer = setTimeout(async () => {
      await this.watchRepository(this.repository);
      this.sendGitChanged(this.ownGitFolder);
    }, GIT_QUIET_FOR);
  }

  /** The rules decide which files are shown as new. */
  private followIgnoreFile(path: string): void {
    if (basename(path) !== '.gitignore' || dirname(path) !== resolve(this.project)) return;
    clearFileTreeCache();
    this.sendGitChanged(path);
  }

  /** A commit touches many files in a row; one event tells of all. */
  private gitChanged(path: string): void {
    clearTimeout(this.gitTimer);
    this.gitTimer = setTimeout(() => this.sendGitChanged(path), GIT_QUIET_FOR);
  }

  /** Also after what the core writes and deletes itself: the marks in the tree are other ones now. */
  private dropMarks(): void {
    for (const folder of new Set([this.project, this.repository])) invalidateGitCache(folder);
  }

  private sendGitChanged(path: string): void {
    this.dropMarks();
    windowEventBroadcaster.emitEvent('git:changed', this.event(path));
  }
}

/** What changes with a repository's state. A worktree shares its branches with others. */
async function gitFoldersOf(repository: string): Promise<{ folder: string; names: string[] }[]> {
  const shared = await git(repository, ['rev-parse', '--git-common-dir']);
  return [
    { folder: await gitFolderOf(repository), names: ['HEAD', 'index'] },
    { folder: resolve(repository, shared.trim()), names: ['refs', 'packed-refs'] },
  ];
}

function report(failure: unknown): void {
  const isLimit = /EMFILE|ENOSPC/.test((failure as NodeJS.ErrnoException).code ?? '');
  appLogger.warn(
    'system',
    isLimit
      ? 'FileWatcher: EMFILE — too many open files. Run: ulimit -n 65536'
      : `FileWatcher: error — ${messageOf(failure)}`,
  );
}
