import { basename, dirname, join, relative, resolve, sep } from 'node:path';
import { onTextWritten } from '../disk/writeText';
import { windowEventBroadcaster } from '../log/windowEventBroadcaster';
import { onProjectWatched } from '../watcher/fileWatchers';
import { FolderWatcher } from '../watcher/folderWatcher';
import { logWatchFailure, type PathChange, type ProjectListener } from '../watcher/projectWatcher';
import { isSuppressedNew } from '../watcher/suppressions';
import { windowManager } from '../windows/windowManager';
import { gitFolderOf } from './gitFolderOf';
import { tryEnsurePelmorGitignore } from './gitignore';
import { getCachedIsRepo, invalidateGitCache, invalidateRepoCache } from './gitStatusCache';
import { gitUnasked } from './gitUnasked';
import { ignoreMachineFiles } from './ignoreMachineFiles';
import { clearGitRepoListCache, listGitReposCached, onRepositorySelected } from './repositories';

const DEBOUNCE = 500;
const FILES_DEBOUNCE = 250;
/** A program that writes without a pause must not hide what the user saves. */
const FILES_LONGEST_WAIT = 3000;

const watchers = new Map<string, RepositoryWatcher>();

export function watchRepositories(): void {
  onProjectWatched((project, windowId) => {
    // Repositories may have been added since the project was last open.
    clearGitRepoListCache(project);
    const selected = windowManager.getWindowState(windowId).directories[project]?.selectedGitRepo;
    const watcher = new RepositoryWatcher(project, windowId, selected ?? project);
    watchers.set(windowId, watcher);
    return watcher;
  });
  // The watcher doesn't look into deep folders, nor into those of build tools.
  onTextWritten(() => {
    for (const watcher of watchers.values()) watcher.filesChanged();
  });
  onRepositorySelected((windowId, repository) => {
    if (windowId) void watchers.get(windowId)?.watchRepository(repository);
  });
}

/** Keeps the status of one window's repository current, and sends `git:changed`. */
class RepositoryWatcher implements ProjectListener {
  private gitFolders: FolderWatcher[] = [];
  private timer: NodeJS.Timeout | undefined;
  private filesBurst: { timer: NodeJS.Timeout; since: number } | undefined;
  private isClosed = false;

  constructor(
    private readonly project: string,
    private readonly windowId: string,
    private repository: string,
  ) {}

  async onReady(): Promise<void> {
    await this.watchRepository(this.repository);
    if (!this.isClosed) void this.updateGitignore();
  }

  onChange(path: string, change: PathChange): void {
    this.invalidate();
    this.filesChanged();
    // The rules decide which files are shown as new.
    if (path === join(this.project, '.gitignore')) this.sendChanged(path);
    // The core's own clone is listed when it has succeeded: until then its form must stay.
    if (basename(path) !== '.git' || change === 'changed' || isSuppressedNew(path)) return;
    invalidateRepoCache(dirname(path));
    clearGitRepoListCache(this.project);
    const sendLater = () => this.debounce(() => this.sendChanged(path));
    this.debounce(async () => {
      // Nobody has heard what happens in a new repository until its folder is watched.
      await this.watchRepository(this.repository, sendLater);
      this.sendChanged(path);
      // A repository made in a terminal would take captured tokens and private variables into its first commit.
      await this.updateGitignore();
    });
  }

  filesChanged(): void {
    if (this.filesBurst) {
      if (Date.now() - this.filesBurst.since < FILES_LONGEST_WAIT) this.filesBurst.timer.refresh();
      return;
    }
    const timer = setTimeout(() => {
      this.filesBurst = undefined;
      windowEventBroadcaster.emitEvent('git:workingTreeChanged');
    }, FILES_DEBOUNCE);
    this.filesBurst = { timer, since: Date.now() };
  }

  close(): void {
    clearTimeout(this.filesBurst?.timer);
    this.isClosed = true;
    watchers.delete(this.windowId);
    clearTimeout(this.timer);
    for (const folder of this.gitFolders) folder.close();
  }

  /** Follows the repository that the window works with: a nested one has a git folder of its own. */
  async watchRepository(repository: string, onReady?: () => void): Promise<void> {
    this.repository = repository;
    const folders = await gitFoldersOf(repository).catch(() => null);
    if (this.isClosed || repository !== this.repository) return;
    for (const folder of this.gitFolders) folder.close();
    const changed = (path: string) => this.debounce(() => this.sendChanged(path));
    this.gitFolders = (folders ?? []).map(
      ({ folder, names }) =>
        new FolderWatcher(folder, {
          ignored: (path) =>
            !names.includes(relative(folder, path).split(sep)[0] ?? '') || path.endsWith('.lock'),
          onAdded: changed,
          onChanged: changed,
          onRemoved: changed,
          ...(onReady && { onReady }),
          onError: logWatchFailure,
        }),
    );
  }

  private async updateGitignore(): Promise<void> {
    if (await getCachedIsRepo(this.project)) await tryEnsurePelmorGitignore(this.project);
    // The project itself may be a folder inside a repository.
    for (const folder of new Set([this.project, ...(await listGitReposCached(this.project))]))
      await ignoreMachineFiles(folder);
  }

  /** A commit touches many files in a row; one event stands for all. */
  private debounce(action: () => unknown): void {
    clearTimeout(this.timer);
    this.timer = setTimeout(action, DEBOUNCE);
  }

  private invalidate(): void {
    for (const folder of new Set([this.project, this.repository])) invalidateGitCache(folder);
  }

  private sendChanged(path: string): void {
    this.invalidate();
    windowEventBroadcaster.emitEvent('git:changed', {
      path,
      project: this.project,
      watcherId: this.windowId,
    });
  }
}

/** What changes with a repository's state. A worktree shares its branches with others. */
async function gitFoldersOf(repository: string): Promise<{ folder: string; names: string[] }[]> {
  const shared = await gitUnasked(repository, ['rev-parse', '--git-common-dir']);
  return [
    { folder: await gitFolderOf(repository), names: ['HEAD', 'index'] },
    { folder: resolve(repository, shared.trim()), names: ['refs', 'packed-refs'] },
  ];
}
