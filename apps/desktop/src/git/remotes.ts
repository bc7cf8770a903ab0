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

interface Head {
  /** Null when HEAD is detached. */
  branch: string | null;
  /** Null also when the branch follows another local one. */
  upstream: { remote: string; branch: string } | null;
  /** A plain `git pull` knows what to merge: the upstream, or the local branch. */
  isFollowing: boolean;
  /** The remote that the branch is pulled from and pushed to. */
  remote: string | undefined;
}

export async function readHead(repository: string): Promise<Head> {
  const [ref, remotes] = await Promise.all([
    gitUnasked(repository, ['symbolic-ref', '--quiet', 'HEAD']).catch((failure) => {
      if (failure instanceof GitError && failure.exitCode === 1) return '';
      throw new Error('Could not determine current branch', { cause: failure });
    }),
    listRemotes(repository),
  ]);
  const shortName = (name: string) => name.trim().replace(/^refs\/heads\//, '');
  const branch = shortName(ref) || null;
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
  const { remote } = await readHead(repository);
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
