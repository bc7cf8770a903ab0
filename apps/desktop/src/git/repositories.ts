/*
 * Finds the git repositories below a project folder, remembers the list per project, and decides
 * which of them a window's git calls work on. A scan, level by level, fills the list, and a choice
 * that the page makes must be in it. The choice is kept in the window's state, where the project's
 * own folder is stored as no choice at all, so a missing entry means the project. A call that
 * names no repository gets the stored one while its folder is still there, else the project
 * folder.
 */
import { readdir, stat } from 'node:fs/promises';
import { basename, join, relative } from 'node:path';
import type { GitRepoInfo, GitRepoList } from '@pelmor/contract';
import { pathInside, readFileBytes } from '@pelmor/engine/node';
import type { IpcEvent } from '@pelmor/shell';
import { appLogger } from '../log/appLogger';
import { projectOf } from '../windows/projectOf';
import { getAppState, windowManager } from '../windows/windowManager';
import { gitFolderOf } from './gitFolderOf';
import { getCachedIsRepo } from './gitStatusCache';
import { gitUnasked } from './gitUnasked';
import { blockingRepositories } from './readStatus';

/**
 * The project itself is depth 0, so folders three levels below it are still read, but nothing
 * under them is queued.
 */
const DEEPEST = 3;
/**
 * Checked before each batch, not each folder: at 1999 read folders another 16 may follow, which
 * makes 2015.
 */
const MOST_FOLDERS = 2000;
const MOST_REPOSITORIES = 100;
const AT_ONCE = 16;
const NEVER_SEARCHED = new Set([
  'node_modules',
  'bower_components',
  'vendor',
  'target',
  'dist',
  'build',
  'out',
  'coverage',
  '__pycache__',
  'venv',
  'Pods',
  'DerivedData',
]);

/**
 * True only when HEAD is there and is no regular file. Opening a named pipe for reading waits
 * until something writes to it, whereas `stat` answers at once.
 */
async function hasPipeAsHead(repository: string): Promise<boolean> {
  const folder = await gitFolderOf(repository).catch(() => null);
  const head = folder && (await stat(join(folder, 'HEAD')).catch(() => null));
  return head ? !head.isFile() : false;
}

/** The repositories of a project, its own folder first. */
export async function scanGitRepos(project: string): Promise<string[]> {
  const start = Date.now();
  const found: string[] = [];
  let read = 0;
  let level = [project];
  for (let depth = 0; level.length > 0; depth += 1) {
    const next: string[] = [];
    for (let at = 0; at < level.length; at += AT_ONCE) {
      // This leaves only the inner loop. Folders already queued make one more level, which stops
      // here at once and queues nothing, so the outer loop ends too.
      if (read >= MOST_FOLDERS || found.length >= MOST_REPOSITORIES) break;
      const batch = level.slice(at, at + AT_ONCE);
      read += batch.length;
      // A folder that can't be read counts as empty and doesn't end the scan.
      const listed = await Promise.all(
        batch.map((folder) => readdir(folder, { withFileTypes: true }).catch(() => [])),
      );
      for (const [index, entries] of listed.entries()) {
        const folder = batch[index] ?? project;
        // Only the name counts, because `.git` is a file in submodules and linked worktrees. The
        // search goes on below a repository, so nested ones are found as well.
        if (entries.some(({ name }) => name === '.git')) found.push(folder);
        if (depth >= DEEPEST) continue;
        // A symbolic link is no directory for these entries, so links are not followed and can't
        // lead the scan in circles.
        const below = entries.filter(
          (entry) => entry.isDirectory() && !entry.name.startsWith('.') && !NEVER_SEARCHED.has(entry.name),
        );
        next.push(...below.map(({ name }) => join(folder, name)));
      }
    }
    level = next;
  }
  const repositories: string[] = [];
  for (const path of found.slice(0, MOST_REPOSITORIES)) {
    // Taken out before the check, so that a repository whose HEAD is a regular file again returns
    // to the list.
    blockingRepositories.delete(path);
    if (path !== project && (await hasPipeAsHead(path))) blockingRepositories.add(path);
    else repositories.push(path);
  }
  const isNested = (path: string) => Number(path !== project);
  // The project compares as 0 and the others as 1, so it comes first and the rest follow by path.
  repositories.sort((a, b) => isNested(a) - isNested(b) || a.localeCompare(b));
  appLogger.debug(
    'git',
    `gitRepos: scanned ${read} dirs, found ${repositories.length} repos (${Date.now() - start}ms)`,
    { root: project },
  );
  return repositories;
}

const lists = new Map<string, string[]>();
const scans = new Map<string, Promise<string[]>>();

export function listGitReposCached(project: string, refresh = false): Promise<string[]> {
  const cached = lists.get(project);
  if (cached && !refresh) return Promise.resolve(cached);
  // A refresh joins a scan that is already running; only clearing the cache first makes it start a
  // new one.
  const running = scans.get(project);
  if (running) return running;
  // After a clear, or once a newer scan has taken the place, the old scan still answers those who
  // wait for it, but neither stores its list nor removes the newer scan's entry.
  const isCurrent = () => scans.get(project) === scan;
  const scan = scanGitRepos(project)
    .then((found) => {
      if (isCurrent()) lists.set(project, found);
      return found;
    })
    .finally(() => isCurrent() && scans.delete(project));
  scans.set(project, scan);
  return scan;
}

/** Also of a scan under way: it may have missed what changed. */
export function clearGitRepoListCache(project: string): void {
  lists.delete(project);
  scans.delete(project);
}

export async function readRepoBranch(repository: string): Promise<string | null> {
  try {
    const head = String(await readFileBytes(join(await gitFolderOf(repository), 'HEAD'))).trim();
    // `ref: refs/heads/feature/x` gives `feature/x`. With a detached HEAD the file holds a commit
    // id, of which the first seven characters are shown.
    return /^ref: refs\/heads\/(.+)$/.exec(head)?.[1] ?? head.slice(0, 7);
  } catch {
    return null;
  }
}

export const getSelectedGitRepo = (event: IpcEvent | null, project: string): string | undefined =>
  getAppState(event).directories[project]?.selectedGitRepo;

export async function setSelectedGitRepo(
  event: IpcEvent | null,
  project: string,
  repository: string | null,
): Promise<void> {
  const state = getAppState(event);
  const entry = state.directories[project];
  // Choosing the project folder becomes undefined, which removes the entry below.
  const chosen = repository && repository !== project ? repository : undefined;
  if (!entry || entry.selectedGitRepo === chosen) return;
  if (chosen) entry.selectedGitRepo = chosen;
  else delete entry.selectedGitRepo;
  // Followers get a real path even when the choice was removed, and hear of it before the state is
  // saved.
  for (const follower of followers) follower(state.id, chosen ?? project);
  await windowManager.saveWindowState(state.id);
}

const followers: ((windowId: string | null, repository: string) => void)[] = [];
export const onRepositorySelected = (
  follower: (windowId: string | null, repository: string) => void,
): void => {
  followers.push(follower);
};

const isInside = (folder: string, path: string): boolean => pathInside(folder, path) !== undefined;

const isFolder = (path: string): Promise<boolean> =>
  stat(path).then(
    (found) => found.isDirectory(),
    () => false,
  );

/**
 * The repository that a call means. A stored choice that is gone gives way to the project's folder; one that the
 * call names must be there, or the wrong repository would be changed.
 */
export async function resolveGitRepoPath(
  event: IpcEvent | null,
  explicit: string | null | undefined = event?.scope?.repository,
): Promise<string | null> {
  const project = projectOf(event);
  if (!project) return null;
  // An explicit null skips the event's scope, since the default stands in only for undefined, and
  // so ends at the stored choice.
  if (explicit) {
    if (isInside(project, explicit) && (await isFolder(explicit))) return explicit;
    throw new Error(`"${explicit}" is not a git repository in this project.`);
  }
  const selected = getSelectedGitRepo(event, project);
  return selected && isInside(project, selected) && (await isFolder(selected)) ? selected : project;
}

export async function listRepositories(event: IpcEvent, refresh?: boolean): Promise<GitRepoList> {
  const project = projectOf(event);
  if (!project) return { repos: [], selected: null };
  const paths = await listGitReposCached(project, refresh);
  const repos = await Promise.all(
    paths.map(
      async (path): Promise<GitRepoInfo> => ({
        path,
        name: basename(path),
        relativePath: relative(project, path).replaceAll('\\', '/'),
        branch: await readRepoBranch(path),
      }),
    ),
  );
  const stored = getSelectedGitRepo(event, project);
  // The first of these that was found wins: the stored choice, the project, then the first
  // repository. An empty list gives null, which also clears the stored choice.
  const selected = [stored, project, paths[0]].find((path) => path && paths.includes(path)) ?? null;
  await setSelectedGitRepo(event, project, selected);
  // What the page read meanwhile was about the repository that is gone.
  if (selected && selected !== (stored ?? project) && !event.page.isDestroyed())
    event.page.send('git:changed', { path: selected });
  return { repos, selected };
}

export async function selectRepository(event: IpcEvent, path: string): Promise<string> {
  const project = projectOf(event);
  if (!project) throw new Error('No active project selected.');
  // Checked against the remembered list, so a repository created after the last scan is refused
  // until the list is refreshed.
  if (!(await listGitReposCached(project)).includes(path)) {
    throw new Error(`"${path}" is not a git repository in this project.`);
  }
  await setSelectedGitRepo(event, project, path);
  return path;
}

export const getRepoRoot = async (event: IpcEvent, explicit?: string): Promise<string | null> => {
  try {
    const repository = await resolveGitRepoPath(event, explicit);
    // A folder inside somebody else's repository is none of its own.
    if (!repository || !(await getCachedIsRepo(repository))) return null;
    return (await gitUnasked(repository, ['rev-parse', '--show-toplevel'])).trim();
  } catch {
    return null;
  }
};
