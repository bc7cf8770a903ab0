/*
 * Holds the hooks and functions that change a repository and then mark what the cache knows of it
 * as stale. A mutation names the groups of keys that it touches, and these are read again whether
 * it succeeds or fails. Staging, unstaging, discarding and committing end without waiting for
 * that. Choosing or rescanning repositories goes further: showRepositories writes the list, resets
 * what belonged to the former selection and asks again for what is on screen. Fetching from the
 * remote, by hand or on a timer, refreshes the same history keys.
 */
import type { Bridge, GitCloneOptions, GitRepoList } from '@pelmor/contract';
import { type Query, type QueryKey, useMutation } from '@tanstack/react-query';
import { useEffect } from 'react';
import { bridge } from '../../bridge';
import { cacheKeys } from '../../cache/cacheKeys';
import { getQueryClient } from '../../cache/queryClient';
import { refresh } from '../../cache/refresh';
import { markGettingStartedStep } from '../../getting-started/useGettingStartedStore';
import { boundBridge } from '../../project/boundBridge';
import { cachedProject } from '../../project/useAppState';
import { useBoundMutation } from '../../project/useBoundMutation';
import { useIsGitRepo, useSelectedGitRepo } from './queries';

const FETCH_EVERY = 120_000;

const status = cacheKeys.gitStatus();
const remoteUrl = cacheKeys.gitRemoteUrl();
/**
 * The groups build on one another: a switch of branch touches the history, the remote's address
 * and, since a checkout rewrites files on disk, the file tree as well.
 */
const history = [status, cacheKeys.gitBranches(), cacheKeys.gitLog()];
const stashes = [status, cacheKeys.gitStashList()];
const switched = [...history, remoteUrl, cacheKeys.fileTree()];

/** Reads again after a failure too: a pull that ends in conflicts has changed a lot. */
const useGitMutation = <Answer, Input = void>(
  change: (core: Bridge, input: Input) => Promise<Answer>,
  stale: QueryKey[],
) =>
  // Not kept afterwards: the input of a clone holds secrets.
  useBoundMutation(change, { gcTime: 0, onSettled: () => refresh(...stale) });

/** Ends before the lists are read again: a commit's message goes at once. */
const useIndexMutation = <Answer, Input>(
  change: (core: Bridge, input: Input) => Promise<Answer>,
  stale = [status] as QueryKey[],
) => useBoundMutation(change, { onSettled: () => void refresh(...stale) });

export const useStageFiles = () => useIndexMutation(({ git }, paths: string[]) => git.stage(paths));
export const useUnstageFiles = () => useIndexMutation(({ git }, paths: string[]) => git.unstage(paths));
export const useDiscardChanges = () => useIndexMutation(({ git }, paths: string[]) => git.discard(paths));
/**
 * Reads the whole history again, not just the status, because a commit also moves the branch and
 * adds to the log. The step is marked after the await, so a commit that fails doesn't count.
 */
export const useCommit = () =>
  useIndexMutation(async ({ git }, message: string) => {
    const { files } = await git.commit(message);
    markGettingStartedStep('commit');
    return files;
  }, history);

export const useUncommit = () => useGitMutation(({ git }, hash: string) => git.uncommit(hash), history);
export const usePushBranch = () => useGitMutation(({ git }) => git.push(), history);
export const usePullBranch = () => useGitMutation(({ git }) => git.pull(), history);
export const useSetRemoteUrl = () =>
  useGitMutation(({ git }, url: string) => git.setRemoteUrl(url), [remoteUrl, status]);
export const useStash = () =>
  useGitMutation(({ git }, message: string | undefined) => git.stash(message), stashes);
export const useStashPop = () => useGitMutation(({ git }, hash: string) => git.stashPop(hash), stashes);

export const useInitializeRepo = () =>
  useGitMutation(({ git }) => git.initialize(), [cacheKeys.gitRepos(), cacheKeys.gitIsRepo(), ...history]);

export type CloneRequest = GitCloneOptions & { repoUrl: string };
export const useCloneRepository = () =>
  useGitMutation(
    ({ git }, { repoUrl, ...options }: CloneRequest) => git.clone(repoUrl, options),
    [cacheKeys.gitRepos(), remoteUrl],
  );

export const useCheckoutBranch = () =>
  useGitMutation(({ git }, branch: string) => git.checkout(branch), switched);
export const useCreateBranch = () =>
  useGitMutation(({ git }, branch: string) => git.createBranch(branch), switched);
export const useCreateBranchFrom = () =>
  useGitMutation(
    ({ git }, { branch, fromBranch }: { branch: string; fromBranch: string }) =>
      git.createBranchFrom(branch, fromBranch),
    switched,
  );

/**
 * Names whose answers survive a change of repository. A git: query that isn't listed here is reset
 * on each switch, so a new one whose key already tells its repository or content belongs in this
 * list.
 */
const KEYED_BY_CONTENT = ['git:repos', 'git:commitDetails', 'git:authorAvatar'];

/** These mean whichever repository is selected, so they stay right only by being thrown away. */
const isRepoScopedGitQuery = ({ queryKey: [name] }: Query): boolean =>
  typeof name === 'string' && name.startsWith('git:') && !KEYED_BY_CONTENT.includes(name);

/** A reset also drops the answers that are still under way. */
async function showRepositories(
  project: string | null,
  change: (list: GitRepoList | undefined) => GitRepoList | undefined,
): Promise<void> {
  const cache = getQueryClient();
  const scoped = { predicate: isRepoScopedGitQuery };
  // Written under the project that the request began with, even if another is active by now. An
  // updater that returns undefined leaves the cache as it was.
  cache.setQueryData<GitRepoList>(cacheKeys.gitRepos(project), change);
  // The repository queries belong to the project on screen. If that has changed during the
  // request, resetting them would throw away the answers of the wrong one.
  if (project !== cachedProject()) return;
  // Resets query by query, since resetQueries of the client would also refetch the active ones at
  // once, before the pause below.
  for (const query of cache.getQueryCache().findAll(scoped)) query.reset();
  // Once the views have seen the gate close: asked now, git would run for views that are about to go.
  await new Promise((resolve) => setTimeout(resolve));
  // With cancelRefetch off, a request that a view has begun during the pause goes on instead of
  // being started a second time.
  void cache.refetchQueries({ ...scoped, type: 'active' }, { cancelRefetch: false });
}

export const useSelectRepo = () =>
  useMutation({
    mutationFn: async (path: string) => {
      // Taken before the await, as the active project may change while the core answers.
      const project = cachedProject();
      const selected = await boundBridge().git.selectRepo(path);
      await showRepositories(project, (list) => list && { ...list, selected });
    },
  });

export const useRescanGitRepos = () =>
  useMutation({
    mutationFn: async () => {
      const project = cachedProject();
      const list = await bridge.git.listRepos(true);
      await showRepositories(project, () => list);
    },
  });

export const refreshRepository = (): Promise<void> => refresh(...history, remoteUrl);

export async function triggerFetch(options?: { automatic: boolean }): Promise<void> {
  // A fetch that reports nothing truthy costs no refresh; one that fails rejects, and the caller
  // has to handle it.
  if (await boundBridge().git.fetchRemote(options)) await refreshRepository();
}

/** Fetches on entering a repository and every two minutes, in silence. */
export function useAutoFetch(): void {
  const repository = useSelectedGitRepo();
  const isRepo = useIsGitRepo().data === true;
  // biome-ignore lint/correctness/useExhaustiveDependencies: another repository begins a cycle of its own
  useEffect(() => {
    if (!isRepo) return;
    // Swallows the failure, so being offline causes no unhandled rejection and the timer simply
    // tries again.
    const fetch = () => triggerFetch({ automatic: true }).catch(() => {});
    // The interval first fires after 120 seconds; the call below covers the start, which gives
    // fetches at 0, 120 and 240 seconds.
    const timer = setInterval(fetch, FETCH_EVERY);
    void fetch();
    // Ends the cycle on leaving the repository. A fetch that is already under way still runs to
    // its end.
    return () => clearInterval(timer);
  }, [isRepo, repository]);
}
