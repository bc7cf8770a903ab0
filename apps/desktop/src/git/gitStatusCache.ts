import { access } from 'node:fs/promises';
import { join, sep } from 'node:path';
import type { FileTreeNode, GitPathStatus } from '@pelmor/contract';
import { appLogger } from '../log/appLogger';
import { dedupeInFlight } from './dedupeInFlight';
import { gitUnasked } from './gitUnasked';
import { readStatus } from './readStatus';

const REPOSITORY_FOR = 5 * 60_000;
const STATUS_FOR = 30_000;
const LONGEST_REST = 5_000;
const SHORTEST_REST = 200;
const SLOW = 1000;

type StatusMap = Map<string, GitPathStatus>;

const repositories = new Map<string, number>();

/** Whether the folder itself is the top of a repository. Only a yes is kept: a "no" ends with `git init`. */
export const getCachedIsRepo = dedupeInFlight(async (folder: string): Promise<boolean> => {
  if (Date.now() - (repositories.get(folder) ?? 0) < REPOSITORY_FOR) return true;
  try {
    await access(join(folder, '.git'));
    // Where `.git` is damaged, git answers for a repository around the folder.
    const up = await gitUnasked(folder, ['rev-parse', '--show-cdup']);
    if (up.trim()) return false;
  } catch {
    return false;
  }
  repositories.set(folder, Date.now());
  return true;
});

export const invalidateRepoCache = (folder: string): void => {
  repositories.delete(folder);
};

const statuses = new Map<string, { marks: StatusMap; readAt: number; rest: number }>();
const postponed = new Map<string, NodeJS.Timeout>();
/** Folders whose status is being read, with whether something has changed since that began. */
const reading = new Map<string, { isOutdated: boolean }>();

const withOwnSeparator = (path: string) => (sep === '/' ? path : path.replaceAll('/', sep));

const readMarks = dedupeInFlight(async (folder: string): Promise<StatusMap> => {
  if (!(await getCachedIsRepo(folder))) return new Map();
  const start = Date.now();
  const run = { isOutdated: false };
  reading.set(folder, run);
  const { files } = await readStatus(folder).finally(() => reading.delete(folder));
  const duration = Date.now() - start;
  if (duration > SLOW) {
    appLogger.warn(
      'git',
      `getCachedGitStatus: slow git status (${duration}ms) — large repo or I/O contention`,
      {
        path: folder,
        statusMs: duration,
        tip: 'Enable core.fsmonitor in this repo: git config core.fsmonitor true',
      },
    );
  }
  // `join` would take most of the time for 100,000 files.
  const prefix = folder.endsWith(sep) ? folder : folder + sep;
  const marks: StatusMap = new Map(files.map((file) => [prefix + withOwnSeparator(file.path), file]));
  // However often something changes, git takes no more than a fifth of the time.
  const rest = Math.min(Math.max(4 * duration, SHORTEST_REST), LONGEST_REST);
  statuses.set(folder, { marks, readAt: Date.now(), rest });
  if (run.isOutdated) invalidateGitCache(folder);
  return marks;
});

/** The changed and untracked files of a repository, by absolute path; empty when there is nothing to tell. */
export async function getCachedGitStatus(folder: string): Promise<StatusMap> {
  const cached = statuses.get(folder);
  if (cached && Date.now() - cached.readAt < STATUS_FOR) return cached.marks;
  return readMarks(folder).catch(() => new Map());
}

export interface BranchSummary {
  current: string;
  /** Local names as they are, remote ones as `remotes/<remote>/<branch>`. */
  all: string[];
}
const branches = new Map<string, { summary: BranchSummary; readAt: number }>();

/** Null when the folder is no repository. */
export async function getCachedBranchSummary(folder: string): Promise<BranchSummary | null> {
  const cached = branches.get(folder);
  if (cached && Date.now() - cached.readAt < STATUS_FOR) return cached.summary;
  if (!(await getCachedIsRepo(folder))) return null;
  // Not `--short`: where a tag has the branch's name, that gives "heads/<name>".
  const current = await gitUnasked(folder, ['symbolic-ref', '-q', 'HEAD']).catch(() =>
    gitUnasked(folder, ['rev-parse', '--short', 'HEAD']),
  );
  const refs = await gitUnasked(folder, [
    'for-each-ref',
    '--format=%(symref) %(refname)',
    'refs/heads',
    'refs/remotes',
  ]);
  const summary = {
    current: current.trim().replace(/^refs\/heads\//, ''),
    // What only names another branch, such as a remote's HEAD, is none.
    all: refs
      .split('\n')
      .filter((line) => line.startsWith(' '))
      .map((line) => line.replace(/^ refs\/(heads\/)?/, '')),
  };
  branches.set(folder, { summary, readAt: Date.now() });
  return summary;
}

const followers: ((folder: string) => void)[] = [];

/** Told when the marks that somebody has read are no longer true, or come after all. */
export const onNewMarks = (follower: (folder: string) => void): void => {
  followers.push(follower);
};

export function emitNewMarks(folder: string): void {
  for (const follower of followers) follower(folder);
}

function dropMarks(folder: string): void {
  statuses.delete(folder);
  emitNewMarks(folder);
}

/**
 * Drops what is remembered of a repository. Right after a status run it only does so later, once: a burst of
 * changes must not start a run for each, and the last one must not be missed.
 */
export function invalidateGitCache(folder: string): void {
  branches.delete(folder);
  const run = reading.get(folder);
  if (run) run.isOutdated = true;
  const cached = statuses.get(folder);
  if (!cached) return;
  const age = Date.now() - cached.readAt;
  if (age >= cached.rest) dropMarks(folder);
  else if (!postponed.has(folder)) {
    const timer = setTimeout(() => {
      postponed.delete(folder);
      dropMarks(folder);
    }, cached.rest - age);
    timer.unref();
    postponed.set(folder, timer);
  }
}

const weigh = (status: GitPathStatus | null | undefined): number => {
  const codes = [status?.working_dir, status?.index];
  if (codes.includes('M')) return 2;
  return codes.some((code) => code === 'A' || code?.startsWith('?')) ? 1 : 0;
};

/** The mark that stands for a folder: of its changed entries, the first of the weightiest. */
export function aggregateGitStatus(nodes: FileTreeNode[]): GitPathStatus | null {
  let chosen: GitPathStatus | null = null;
  for (const node of nodes) {
    const status = node.type === 'file' ? node.git : node.aggregatedGitStatus;
    if (status && weigh(status) > weigh(chosen)) chosen = status;
  }
  return chosen;
}
