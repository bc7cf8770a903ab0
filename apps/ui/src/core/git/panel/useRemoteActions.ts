import type { Bridge, GitStatusSummary } from '@pelmor/contract';
import { useMutation } from '@tanstack/react-query';
import { toast } from 'sonner';
import { attemptGit } from '../data/friendlyGitError';
import { refreshRepository, triggerFetch, usePullBranch, usePushBranch } from '../data/mutations';
import { useGitRemoteUrl } from '../data/queries';

export type RemoteActions = ReturnType<typeof useRemoteActions>;

/** Header, commit box and the history's toolbar share them, and so show the same one as busy. */
export function useRemoteActions({ published, current }: GitStatusSummary) {
  const fetching = useMutation({ mutationFn: () => triggerFetch() });
  const refreshing = useMutation({ mutationFn: () => Promise.all([triggerFetch(), refreshRepository()]) });
  const pulling = usePullBranch();
  const pushing = usePushBranch();
  const pushWith = (core?: Bridge) =>
    attemptGit('Push failed', async () => {
      const { branch } = await pushing.mutateAsync(undefined, core);
      toast.success(published ? 'Pushed to remote' : 'Branch published', {
        // A rebase that is just ending has no branch of its own yet.
        description: `Branch ${current ?? branch} pushed successfully`,
      });
    });
  return {
    url: useGitRemoteUrl().data ?? null,
    isFetching: fetching.isPending,
    isRefreshing: refreshing.isPending,
    isPulling: pulling.isPending,
    isPushing: pushing.isPending,
    fetch: () => attemptGit('Fetch failed', () => fetching.mutateAsync()),
    refresh: () => attemptGit('Refresh failed', () => refreshing.mutateAsync()),
    pull: () =>
      attemptGit('Pull failed', async () => {
        await pulling.mutateAsync();
        toast.success('Pulled from remote');
      }),
    push: () => pushWith(),
    /** For an action that began with something else. */
    pushWith,
  };
}
