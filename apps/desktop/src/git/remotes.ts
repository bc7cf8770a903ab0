import { gitUnasked, readSettings } from './gitUnasked';
import { maskUrlSecrets } from './maskUrlSecrets';
import { checkedArgument, GitError, git, linesOf } from './runGit';

export const listRemotes = async (repository: string): Promise<string[]> =>
  linesOf(await gitUnasked(repository, ['remote']));

export const mainRemoteOf = (remotes: string[]): string | undefined =>
  remotes.includes('origin') ? 'origin' : remotes[0];

/** Without its password or token. */
export const urlOfRemote = async (repository: string, remote: string): Promise<string> =>
  maskUrlSecrets((await gitUnasked(repository, ['remote', 'get-url', checkedArgument(remote)])).trim());

interface Branch {
  /** Null when HEAD is detached. */
  branch: string | null;
  /** Null also when the branch follows another local one. */
  upstream: { remote: string; branch: string } | null;
  /** A plain `git pull` knows what to merge: the upstream, or the local branch. */
  isFollowing: boolean;
  /** The remote that the branch is pulled from and pushed to. */
  remote: string | undefined;
}

const shortName = (ref: string): string => ref.trim().replace(/^refs\/heads\//, '');

async function readCurrentBranch(repository: string): Promise<string | null> {
  const ref = await gitUnasked(repository, ['symbolic-ref', '--quiet', 'HEAD']).catch((failure) => {
    if (failure instanceof GitError && failure.exitCode === 1) return '';
    throw new Error('Could not determine current branch', { cause: failure });
  });
  return shortName(ref) || null;
}

/** For what changes the branch that is checked out: by its turn, that may be another than `shown` when the user asked. */
export async function refuseOtherBranch(repository: string, shown?: string | null): Promise<void> {
  const current = shown === undefined ? shown : await readCurrentBranch(repository);
  if (current === shown) return;
  const [now, then] = [current, shown].map((branch) => (branch === null ? 'no branch' : `"${branch}"`));
  throw new Error(
    `The repository is on ${now} by now, but the window still showed ${then}. Nothing was changed.`,
  );
}

/** The one that is checked out, unless another is named. */
export async function readBranch(repository: string, named?: string | null): Promise<Branch> {
  const [branch, remotes] = await Promise.all([
    named === undefined ? readCurrentBranch(repository) : named,
    listRemotes(repository),
  ]);
  const settings = branch ? await readSettings(repository, '^branch\\.') : [];
  const [remote = '', merged] = ['remote', 'merge'].map((name) =>
    shortName(settings.findLast(({ key }) => key === `branch.${branch}.${name}`)?.value ?? ''),
  );
  const upstream = merged && remotes.includes(remote) ? { remote, branch: merged } : null;
  return {
    branch,
    upstream,
    isFollowing: Boolean(remote && merged),
    remote: upstream?.remote ?? mainRemoteOf(remotes),
  };
}

/** Read each time: it changes with the branch, and in a terminal. */
export async function getRemoteUrl(repository: string): Promise<string | null> {
  const { remote } = await readBranch(repository);
  return remote ? urlOfRemote(repository, remote) : null;
}

export async function getOriginUrl(repository: string): Promise<string | null> {
  return (await listRemotes(repository)).includes('origin') ? urlOfRemote(repository, 'origin') : null;
}

export const addOrigin = (repository: string, url: string): Promise<string> =>
  git(repository, ['remote', 'add', 'origin', checkedArgument(url)]);

export async function setOriginUrl(repository: string, url: string): Promise<void> {
  if (!(await listRemotes(repository)).includes('origin')) await addOrigin(repository, url);
  else await git(repository, ['remote', 'set-url', 'origin', checkedArgument(url)]);
}

export const removeOrigin = (repository: string): Promise<string> =>
  git(repository, ['remote', 'remove', 'origin']);
