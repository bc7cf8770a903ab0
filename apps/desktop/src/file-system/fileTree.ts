/*
 * Reads the folders of a project for the tree, with folders before files and git marks on the
 * files. `readTree` answers from a short-lived cache and lets simultaneous callers share one
 * build; the two expand functions read the disk on every call and give back an empty result when
 * the folder can't be read. Code that changes files has to call `clearFileTreeCache`, or an old
 * level may be shown until it expires.
 */
import { readdir } from 'node:fs/promises';
import { basename, join } from 'node:path';
import type { FileTreeNode, GitPathStatus } from '@pelmor/contract';
import { isTemporaryFileName, removeAbandoned } from '@pelmor/engine/node';
import { pathExists } from '../disk/pathExists';
import { aggregateGitStatus, emitNewMarks, getCachedGitStatus } from '../git/gitStatusCache';
import { appLogger } from '../log/appLogger';

const FRESH_FOR = 3000;

type StatusMap = Map<string, GitPathStatus>;

/** What the tree shows is read again after every change that the core makes or hears of. */
const fileTreeCache = new Map<string, { tree: FileTreeNode; builtAt: number }>();
const building = new Map<string, Promise<FileTreeNode>>();

export const clearFileTreeCache = (): void => {
  fileTreeCache.clear();
  // A build that began before the change may have missed it; the next request starts its own.
  building.clear();
};

/** Marks are worth a short wait: a large repository must not hold the tree back. */
async function gitMarks(folder: string | null, patience: number): Promise<StatusMap> {
  if (!folder) return new Map();
  const reading = getCachedGitStatus(folder);
  let timer: NodeJS.Timeout | undefined;
  const late = new Promise<StatusMap>((resolve) => {
    timer = setTimeout(() => {
      appLogger.debug(
        'filesystem',
        `files:tree — git status timed out (>${patience}ms), rendering without decorations`,
        { folder },
      );
      // The reading goes on after the wait has ended. If it still brings marks, they are
      // announced, since the tree was already handed out without them.
      void reading.then((marks) => marks.size > 0 && emitNewMarks(folder));
      resolve(new Map());
    }, patience);
  });
  const marks = await Promise.race([reading, late]);
  // Without this, the timer would still fire after marks that came in time, log a timeout and
  // announce them as late.
  clearTimeout(timer);
  return marks;
}

const byLocale = new Intl.Collator();
/**
 * Base sensitivity ignores accents as well as case: a, A and á compare as equal and keep the order
 * in which readdir gave them.
 */
const ignoringCase = new Intl.Collator(undefined, { sensitivity: 'base' });

async function listLevel(folder: string, marks: StatusMap, names: Intl.Collator): Promise<FileTreeNode[]> {
  const found = await readdir(folder, { withFileTypes: true });
  const entries = found.filter(({ name }) => !isTemporaryFileName(name));
  // Fewer entries than found means that temporary files lie here. The cleanup isn't awaited, so it
  // doesn't delay the listing.
  if (entries.length < found.length) void removeAbandoned(folder);
  const nodes = entries.map((entry): FileTreeNode => {
    const path = join(folder, entry.name);
    // The empty `children` with `lazy` stands for "not read yet", not for an empty folder.
    if (entry.isDirectory()) return { name: entry.name, path, type: 'folder', children: [], lazy: true };
    const git = marks.get(path);
    return { name: entry.name, path, type: 'file', ...(git && { git }) };
  });
  const rank = ({ type }: FileTreeNode) => (type === 'folder' ? 0 : 1);
  // Names only matter within the same rank: a folder z and a file a give 0 - 1 = -1, so z comes
  // first.
  return nodes.sort((a, b) => rank(a) - rank(b) || names.compare(a.name, b.name));
}

async function buildDirectoryLevel(folder: string): Promise<FileTreeNode> {
  const start = Date.now();
  // The marks are awaited before the folder is read, so a slow git can add up to 400 ms to the
  // level.
  const children = await listLevel(folder, await gitMarks(folder, 400), byLocale);
  logDuration('files:tree', folder, Date.now() - start, 1000);
  return {
    name: basename(folder),
    path: folder,
    type: 'folder',
    children,
    aggregatedGitStatus: aggregateGitStatus(children),
  };
}

/** A folder and its own entries; null when it can't be reached. */
export async function readTree(folder: string): Promise<FileTreeNode | null> {
  const isReachable = await pathExists(folder);
  if (!isReachable) return null;
  // Nothing is awaited between this look and `building.set` below, so two callers can't both start
  // a build for the same folder.
  const running = building.get(folder);
  if (running) return running;
  const cached = fileTreeCache.get(folder);
  if (cached && Date.now() - cached.builtAt < FRESH_FOR) return cached.tree;

  const build = buildDirectoryLevel(folder);
  building.set(folder, build);
  try {
    const tree = await build;
    // The build may have been dropped by `clearFileTreeCache` while it ran, and a newer one may
    // have taken its place. Its tree still goes to those who waited for it, but it isn't cached,
    // since it may predate the change.
    if (building.get(folder) === build) fileTreeCache.set(folder, { tree, builtAt: Date.now() });
    return tree;
  } finally {
    // The same check keeps an outdated build from removing its successor.
    if (building.get(folder) === build) building.delete(folder);
  }
}

export async function expandFolder(folder: string, project: string | null): Promise<FileTreeNode[]> {
  const start = Date.now();
  try {
    const nodes = await listLevel(folder, await gitMarks(project, 200), ignoringCase);
    logDuration('files:expandDir', folder, Date.now() - start, 300);
    return nodes;
  } catch {
    return [];
  }
}

export async function expandAllFolders(
  folder: string,
  project: string | null,
): Promise<Record<string, FileTreeNode[]>> {
  const start = Date.now();
  // Read once and shared by all levels, so the wait for git happens a single time however many
  // folders there are.
  const marks = await gitMarks(project, 200);
  const levels: Record<string, FileTreeNode[]> = {};
  const expand = async (path: string): Promise<void> => {
    const nodes = await listLevel(path, marks, ignoringCase).catch((failure) => {
      // Only a failure of the starting folder gets through; it ends in the catch below and gives
      // an empty record.
      if (path === folder) throw failure;
      // The others open also when this one can't be read, or was just deleted.
      return [];
    });
    levels[path] = nodes;
    // Links to folders are listed as files, so the descent can't run round in circles through
    // them.
    await Promise.all(nodes.filter(({ type }) => type === 'folder').map((child) => expand(child.path)));
  };
  try {
    await expand(folder);
    logDuration('files:expandDirAll', folder, Date.now() - start, 500);
    return levels;
  } catch {
    return {};
  }
}

function logDuration(what: string, folder: string, duration: number, slow: number): void {
  if (duration > slow) appLogger.warn('filesystem', `${what} SLOW (${duration}ms)`, { folder, duration });
  else appLogger.debug('filesystem', `${what} (${duration}ms)`, { folder });
}
