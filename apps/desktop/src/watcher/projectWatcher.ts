import { basename, dirname, join, relative, resolve, sep } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { FileWatchEvent } from '@pelmor/contract';
import { isTemporaryFileName } from '@pelmor/engine/node';
import { type FSWatcher, watch } from 'chokidar';
import { clearFileTreeCache } from '../files/fileTree';
import { isOwnWrite } from '../files/ownWrites';
import { pathExists } from '../files/pathExists';
import { ensurePelmorGitignore } from '../git/gitignore';
import { getCachedIsRepo, invalidateGitCache } from '../git/gitStatusCache';
import { gitFolderOf } from '../git/repositories';
import { git } from '../git/runGit';
import { appLogger, messageOf } from '../log/appLogger';
import { windowEventBroadcaster } from '../log/windowEventBroadcaster';
import { validateExternalDocChange } from './checkDocument';
import { isSuppressedDelete, isSuppressedNew } from './suppressions';

const DEEPEST = 5;
const STILL_FOR = 50;
const GIT_QUIET_FOR = 500;
const RETURN_CHECKED_EVERY = 1000;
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
  private files: FSWatcher;
  private gitFiles: FSWatcher | null = null;
  private gitTimer: NodeJS.Timeout | undefined;
  private isClosed = false;

  constructor(
    private readonly project: string,
    private readonly watcherId: string,
    private repository: string,
  ) {
    appLogger.info('system', 'FileWatcher: startWatching', { project, watcherId });
    this.files = this.watchFiles();
  }

  private watchFiles(): FSWatcher {
    return (
      watch(this.project, {
        ignoreInitial: true,
        depth: DEEPEST,
        followSymlinks: false,
        awaitWriteFinish: { stabilityThreshold: STILL_FOR, pollInterval: STILL_FOR },
        // Only what lies below the project counts: it may itself be in a folder called "build".
        ignored: (path) =>
          path !== this.ownGitFolder &&
          this.partsBelow(path).some((part) => NEVER_WATCHED.has(part) || isTemporaryFileName(part)),
      })
        // Of what the core writes and deletes itself, too: the marks in the tree are other ones now.
        .on('all', () => this.dropMarks())
        .on('add', (path) => this.appeared(path, true))
        .on('addDir', (path) => this.appeared(path, false))
        .on('change', (path) => void this.changed(path))
        .on('unlink', (path) => this.disappeared(path, true))
        .on('unlinkDir', (path) => this.disappeared(path, false))
        .on('error', report)
        .on('ready', () => void this.ready())
    );
  }

  async close(): Promise<void> {
    this.isClosed = true;
    clearTimeout(this.gitTimer);
    await Promise.allSettled([this.files.close(), this.gitFiles?.close()]);
  }

  /** Follows the repository that the window works with: a nested one has a git folder of its own. */
  async watchRepository(repository: string): Promise<void> {
    this.repository = repository;
    await this.gitFiles?.close();
    this.gitFiles = null;
    const paths = await gitPaths(repository).catch(() => null);
    if (!paths || this.isClosed || repository !== this.repository) return;
    this.gitFiles = watch(paths, { ignoreInitial: true, ignored: (path) => path.endsWith('.lock') });
    this.gitFiles.on('all', (_event, path) => this.gitChanged(path)).on('error', report);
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
    if (isSuppressedNew(path)) return;
    if (isFile) this.followIgnoreFile(path);
    if (path === this.ownGitFolder) this.followNewRepository();
    this.send('file:new', path, isFile ? 'file' : 'folder');
    if (isFile && isEnvironmentFile(path)) this.send('env:changed', path);
  }

  /** A folder that was moved away, or is made anew, is another one for the system. */
  private async awaitReturn(): Promise<void> {
    await this.files.close();
    while (!this.isClosed && !(await pathExists(this.project))) {
      await wait(RETURN_CHECKED_EVERY, undefined, { ref: false });
    }
    if (!this.isClosed) this.files = this.watchFiles();
  }

  private disappeared(path: string, isFile: boolean): void {
    if (path === this.project) void this.awaitReturn();
    if (isSuppressedDelete(path)) return;
    if (isFile) this.followIgnoreFile(path);
    this.send('file:delete', path, isFile ? 'file' : 'folder');
    if (isFile && isEnvironmentFile(path)) this.send('env:changed', path);
  }

  private async changed(path: string): Promise<void> {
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

  private dropMarks(): void {
    for (const folder of new Set([this.project, this.repository])) invalidateGitCache(folder);
  }

  private sendGitChanged(path: string): void {
    this.dropMarks();
    windowEventBroadcaster.emitEvent('git:changed', this.event(path));
  }
}

/** The files by which a repository tells that its state changed. A worktree shares its branches with others. */
async function gitPaths(repository: string): Promise<string[]> {
  const own = await gitFolderOf(repository);
  const shared = resolve(repository, (await git(repository, ['rev-parse', '--git-common-dir'])).trim());
  return [join(own, 'HEAD'), join(own, 'index'), join(shared, 'refs'), join(shared, 'packed-refs')];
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
