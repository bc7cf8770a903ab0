import type { Bridge, CallScope, EnvLoadResult, GitRepoList, GitStatusSummary } from '@pelmor/contract';
import { bridgeTo } from '../bridge';
import { cacheKeys } from '../cache/cacheKeys';
import { getQueryClient } from '../cache/queryClient';
import { cachedProject } from './useAppState';

/** What the window shows: the project, its selected repository with its branch, environment and profile. */
export function shownScope(): CallScope {
  const cache = getQueryClient();
  const project = cachedProject();
  const repository = cache.getQueryData<GitRepoList>(cacheKeys.gitRepos(project))?.selected;
  const status = cache.getQueryData<GitStatusSummary | null>(cacheKeys.gitStatus());
  const loaded = cache.getQueryData<EnvLoadResult>(cacheKeys.environments(project));
  return {
    project,
    ...(repository && { repository }),
    // A rebase has none before its last commit, which may be under way.
    ...(status && (status.current || !status.merging) && { branch: status.current }),
    ...(loaded && {
      activeEnv: loaded.activeEnv ?? loaded.lostEnv ?? null,
      activeProfile: loaded.activeProfile,
    }),
  };
}

/**
 * The way to the core for one action of the user: its calls change what the window shows now, or nothing. Take it
 * when the action begins, before any question, queue, save or other `await`, and hand it on to all that belongs to
 * the action.
 */
export const boundBridge = (): Bridge => bridgeTo(shownScope());
