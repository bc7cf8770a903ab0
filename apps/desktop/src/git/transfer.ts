import { setTimeout as wait } from 'node:timers/promises';
import { appLogger, messageOf } from '../log/appLogger';
import { dedupeInFlight } from './dedupeInFlight';
import { withoutPelmorRules } from './gitignore';
import { invalidateGitCache } from './gitStatusCache';
import { gitUnasked, mayAskServers, readSettings, resolveRef, UNATTENDED } from './gitUnasked';
import { withMergeDriver } from './mergeDriver';
import { listRemotes, mainRemoteOf, readBranch, refuseOtherBranch } from './remotes';
import { checkedArgument, type GitOptions, git } from './runGit';

/** Below the two minutes between automatic fetches. */
const AUTOMATIC_FETCH_LIMIT = 100_000;
const automaticFetches = new Map<string, AbortController>();
const askedRuns = new Map<string, number>();

/** What the user asks for ends an automatic fetch and holds off the next: both would update the same refs. */
async function gitRemote(repository: string, args: string[], more?: GitOptions): Promise<string> {
  const count = (step: number) => askedRuns.set(repository, (askedRuns.get(repository) ?? 0) + step);
  automaticFetches.get(repository)?.abort();
  count(1);
  const env = { GIT_EDITOR: 'true', ...more?.env };
  const options = { isRemote: true, pathPatterns: true, ...more, env };
  return git(repository, args, options).finally(() => count(-1));
}

async function fetchEachRemote(
  repository: string,
  fetch: (args: string[]) => Promise<unknown>,
): Promise<true> {
  const remotes = await listRemotes(repository);
  const settings = await readSettings(repository, '^remote\\..*\\.fetch$');
  const answer = await gitUnasked(repository, ['rev-parse', '--is-shallow-repository']).catch(() => '');
  const unshallowed = answer.trim() === 'true' ? mainRemoteOf(remotes) : undefined;
  for (const remote of remotes) {
    // With the first, a clone of a single branch gets the others too. Pruning deletes what none of them brings, and with
    // one for local branches or tags it would delete the user's.
    const refspecs = new Set([`+refs/heads/*:refs/remotes/${remote}/*`]);
    for (const { key, value } of settings) {
      if (key === `remote.${remote}.fetch` && /^\^|:refs\/remotes\//.test(value)) refspecs.add(value);
    }
    const depth = remote === unshallowed ? ['--unshallow'] : [];
    // A pull under way reads FETCH_HEAD.
    await fetch([
      '--prune',
      '--no-write-fetch-head',
      ...depth,
      checkedArgument(remote),
      ...[...refspecs].map(checkedArgument),
    ]);
  }
  if (unshallowed) appLogger.info('git', 'unshallowed repository on fetch', { project: repository });
  invalidateGitCache(repository);
  return true;
}

export const fetchRemotes = dedupeInFlight((repository) =>
  fetchEachRemote(repository, (args) => gitRemote(repository, ['fetch', ...args], { mayStop: true })),
);

/** Runs no hook, never prompts, and leaves alone a repository whose own configuration names programs to run. */
export const fetchAutomatically = dedupeInFlight(async (repository): Promise<true | null> => {
  if ((await listRemotes(repository)).length === 0) return null;
  if (!(await mayAskServers(repository)) || askedRuns.get(repository)) return null;
  const controller = new AbortController();
  const timer = setTimeout(() => controller.abort(), AUTOMATIC_FETCH_LIMIT).unref();
  automaticFetches.set(repository, controller);
  const options = { isRemote: true, env: UNATTENDED, signal: controller.signal };
  try {
    // A submodule has a configuration of its own.
    return await fetchEachRemote(repository, (args) =>
      gitUnasked(repository, ['fetch', '--recurse-submodules=no', '--no-auto-gc', ...args], options),
    );
  } finally {
    clearTimeout(timer);
    automaticFetches.delete(repository);
  }
});

const pulls = new Map<string, Promise<void>>();
const PULL_LIMIT = 30_000;

/**
 * For what moves HEAD to another commit: when its server has answered, a pull merges into the branch that it finds, and
 * takes the changes of a commit that was undone meanwhile out of the files.
 */
export async function pullEnded(repository: string): Promise<void> {
  const ended = Promise.allSettled([pulls.get(repository)]);
  if (await Promise.race([ended, wait(PULL_LIMIT, null, { ref: false })])) return;
  throw new Error('A pull is still waiting for its server. Try again when it has ended.');
}

/**
 * While another program writes the index, git begins a merge without having merged anything. A commit would end it, and undo
 * what the others have done.
 */
async function quitEmptyMerge(repository: string, failure: unknown): Promise<never> {
  if (!messageOf(failure).includes('Unable to write index')) throw failure;
  await git(repository, ['merge', '--quit']);
  throw new Error('Another git process holds .git/index.lock', { cause: failure });
}

async function pull(repository: string): Promise<void> {
  const { branch, isFollowing, remote } = await readBranch(repository);
  const pullFrom = (...source: string[]) =>
    withMergeDriver(repository, (env) =>
      withoutPelmorRules(repository, () => gitRemote(repository, ['pull', ...source], { env })),
    ).catch((failure) => quitEmptyMerge(repository, failure));
  if (isFollowing) return pullFrom();
  if (!remote) throw new Error('No remote configured for pull');
  if (!branch) throw new Error('Cannot pull into a detached HEAD');
  await pullFrom(checkedArgument(remote), `refs/heads/${branch}`);
}

export async function pullBranch(
  repository: string,
  passOn: () => void,
  shown?: string | null,
): Promise<void> {
  await refuseOtherBranch(repository, shown);
  const running = pulls.get(repository) ?? pull(repository).finally(() => pulls.delete(repository));
  pulls.set(repository, running);
  passOn();
  return running;
}

export async function pushBranch(
  repository: string,
  passOn: () => void,
  shown?: string | null,
): Promise<{ branch: string }> {
  const { branch, upstream, remote } = await readBranch(repository, shown);
  // Git looks it up when the server has answered: HEAD may be another branch by then.
  const source = `refs/heads/${branch}`;
  // Read before: a commit made during a slow push isn't on the remote.
  const pushed = branch && (await resolveRef(repository, source));
  // Renamed or deleted in a terminal, it would be told as a branch without commits.
  if (!pushed) await refuseOtherBranch(repository, shown);
  if (!remote) throw new Error('No remote configured for push');
  if (!branch) throw new Error('Cannot push from detached HEAD without a target branch');
  const target = upstream?.branch ?? branch;
  passOn();
  await gitRemote(repository, [
    'push',
    '--set-upstream',
    checkedArgument(remote),
    `${source}:refs/heads/${target}`,
  ]);
  // Git does this only for the branches that the remote's refspec covers.
  if (pushed)
    await git(repository, ['update-ref', `refs/remotes/${remote}/${target}`, pushed]).catch(() => {});
  return { branch: target };
}
