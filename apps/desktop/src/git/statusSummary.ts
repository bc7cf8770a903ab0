import { join } from 'node:path';
import type { GitStatusFile, GitStatusSummary } from '@pelmor/contract';
import { pathExists } from '../disk/pathExists';
import { appLogger } from '../log/appLogger';
import { dedupeNextRun } from './dedupeInFlight';
import { gitFolderOf } from './gitFolderOf';
import { getCachedIsRepo } from './gitStatusCache';
import { gitUnasked, unaskedLimit } from './gitUnasked';
import { readStatus, type WorkingTreeStatus } from './readStatus';
import { isRebaseWaiting, readPreparedCommit } from './rebase';
import { git, linesOf } from './runGit';

const SLOW = 500;

type Lists = Pick<GitStatusSummary, 'files' | 'staged' | 'modified' | 'untracked' | 'deleted' | 'renamed'>;
type Standing = Pick<GitStatusSummary, 'published' | 'tracking' | 'ahead' | 'behind' | 'outgoing'>;

function classifyGitStatus({ files, conflicted }: WorkingTreeStatus): Lists {
  const unmerged = new Set(conflicted);
  const lists: Omit<Lists, 'files'> = { staged: [], modified: [], untracked: [], deleted: [], renamed: [] };
  const codes = new Map<string, { index: string; workingTree: string }>();
  for (const { path, index, working_dir: workingTree, from } of files) {
    if (unmerged.has(path)) continue;
    if (index === '??') {
      lists.untracked.push(path);
      // A file that was only taken out of the index is listed twice: deleted there, and untracked.
      codes.set(path, { index: codes.get(path)?.index ?? '?', workingTree: '?' });
      continue;
    }
    codes.set(path, { index, workingTree });
    if (index !== ' ') lists.staged.push(path);
    if (from && 'RC'.includes(index)) lists.renamed.push({ from, to: path });
    // "A" and "R" in the working tree follow `git add --intent-to-add`.
    if (index === 'M' || 'MTAR'.includes(workingTree)) lists.modified.push(path);
    if (index === 'D' || workingTree === 'D') lists.deleted.push(path);
  }
  const listed = new Map<string, GitStatusFile>();
  for (const status of ['staged', 'modified', 'untracked', 'deleted'] as const) {
    for (const path of lists[status]) {
      const code = codes.get(path);
      if (code && !listed.has(path)) listed.set(path, { path, ...code, status });
    }
  }
  return { ...lists, files: [...listed.values()] };
}

function sameNamedRemoteBranch(refs: string, branch: string): string | undefined {
  const names = linesOf(refs).map((line) => line.slice(line.indexOf(' ') + 1));
  const twins = names.filter((name) => /^refs\/remotes\/[^/]+\/(.+)/.exec(name)?.[1] === branch);
  return twins.find((name) => name.startsWith('refs/remotes/origin/')) ?? twins[0];
}

/** The last count of each repository, and the refs that it rests on: counting walks the history, after every save. */
const lastCounts = new Map<string, { basis: string; counts: number[] }>();

/** Empty when one of the commits doesn't exist. */
async function countCommits(repository: string, refs: string, range: string[]): Promise<number[]> {
  const basis = `${range}\n${refs}`;
  const last = lastCounts.get(repository);
  if (last?.basis === basis) return last.counts;
  const output = await gitUnasked(repository, ['rev-list', '--count', ...range, '--']).catch(() => null);
  if (output === null) return [];
  const counts = output.trim().split(/\s+/).map(Number);
  lastCounts.set(repository, { basis, counts });
  return counts;
}

async function readStanding(repository: string, status: WorkingTreeStatus): Promise<Standing> {
  const { current, tracking } = status;
  if (tracking && !status.isUpstreamGone) {
    return {
      published: true,
      tracking,
      ahead: status.ahead,
      behind: status.behind,
      outgoing: status.ahead > 0,
    };
  }
  const refs = await gitUnasked(repository, ['show-ref', '--head']).catch(() => '');
  const twin = current && !tracking && sameNamedRemoteBranch(refs, current);
  if (twin) {
    const [ahead = 0, behind = 0] = await countCommits(repository, refs, ['--left-right', `HEAD...${twin}`]);
    return {
      published: true,
      tracking: twin.slice('refs/remotes/'.length),
      ahead,
      behind,
      outgoing: ahead > 0,
    };
  }
  // Also for an upstream that doesn't exist, as after the clone of an empty repository: there is all to publish.
  const [ahead = 0] = await countCommits(repository, refs, ['HEAD', '--not', '--remotes']);
  return { published: false, tracking, ahead, behind: 0, outgoing: ahead > 0 };
}

/** Fails with git's reason for a repository that it won't read: another user's, or one with a damaged configuration. */
async function failIfRefused(folder: string): Promise<void> {
  if (!(await pathExists(join(folder, '.git')))) return;
  await git(folder, ['rev-parse', '--git-dir'], { signal: unaskedLimit() }).catch((failure: Error) => {
    if (!failure.message.includes('not a git repository')) throw failure;
  });
}

/** Null for a folder that is no repository. */
export const getStatusSummary = dedupeNextRun(async (repository): Promise<GitStatusSummary | null> => {
  if (!(await getCachedIsRepo(repository)) || !(await pathExists(join(repository, '.git')))) {
    await failIfRefused(repository);
    return null;
  }
  // Asked first: of a rebase that ends meanwhile, only a detached HEAD would be left.
  const isRebasing = await isRebaseWaiting(repository);
  const start = Date.now();
  const status = await readStatus(repository);
  const statusMs = Date.now() - start;
  if (statusMs > SLOW) {
    appLogger.warn('git', `git:getStatus slow (${statusMs}ms) — large repo`, {
      project: repository,
      statusMs,
      tip: 'Run: git config core.fsmonitor true && git config core.untrackedCache true',
    });
  }
  return {
    ...classifyGitStatus(status),
    ...(await readStanding(repository, status)),
    conflicted: status.conflicted,
    current: status.current,
    merging: isRebasing || (await pathExists(join(await gitFolderOf(repository), 'MERGE_HEAD'))),
    prepared: await readPreparedCommit(repository),
  };
});
