import { keepPreviousData, type QueryKey, type UseQueryOptions, useQuery } from '@tanstack/react-query';
import { createContext, useContext } from 'react';
import { bridge, bridgeTo } from '../../bridge';
import { cacheKeys } from '../../cache/cacheKeys';
import { useActiveProject } from '../../project/useAppState';

const FOREVER = Number.POSITIVE_INFINITY;
const NEVER_CHANGES = { staleTime: FOREVER, refetchInterval: false } as const;

/** Git gives the same answer when it is asked again at once, so its reason shows without retries. */
const useGitQuery = <Data>(
  queryKey: QueryKey,
  queryFn: () => Promise<Data>,
  options?: Omit<UseQueryOptions<Data>, 'queryKey' | 'queryFn'>,
) => useQuery<Data>({ queryKey, queryFn, retry: false, staleTime: 0, ...options });

export function useGitRepos() {
  const project = useActiveProject();
  return useGitQuery(cacheKeys.gitRepos(project), () => bridgeTo({ project }).git.listRepos(), {
    enabled: project !== null,
    staleTime: 30_000,
  });
}

export const useSelectedGitRepo = (): string | null => useGitRepos().data?.selected ?? null;

/** The gate of the queries below. It waits for the list, which settles the selection. */
export function useIsGitRepo() {
  const project = useActiveProject();
  const list = useGitRepos().data;
  return useGitQuery(
    cacheKeys.gitIsRepo(project, list?.selected ?? null),
    async () => Boolean(await bridgeTo({ project }).git.getRepoRoot()),
    { enabled: project !== null && list !== undefined, staleTime: FOREVER, gcTime: FOREVER },
  );
}

const useGate = (): boolean => useIsGitRepo().data === true;

/** Asks also for a listed repository that git refuses: the error then tells why. */
export function useGitStatus() {
  const isRepo = useIsGitRepo().data;
  const isListed = useSelectedGitRepo() !== null;
  return useGitQuery(cacheKeys.gitStatus(), () => bridge.git.getStatus(), {
    enabled: isRepo === true || (isRepo === false && isListed),
    refetchInterval: 45_000,
    staleTime: 2000,
  });
}

export const useGitBranches = () =>
  useGitQuery(cacheKeys.gitBranches(), () => bridge.git.getBranches(), { enabled: useGate() });

export const useGitLog = (limit = 50) =>
  useGitQuery(cacheKeys.gitLog(limit), () => bridge.git.getLog(limit), {
    enabled: useGate(),
    refetchInterval: 90_000,
    staleTime: 8000,
    placeholderData: keepPreviousData,
  });

export const useGitCommitFiles = (hash: string) =>
  useGitQuery(cacheKeys.gitCommitFiles(hash), () => bridge.git.getCommitFiles(hash));

export const useGitCommitDetails = (hash: string) =>
  useGitQuery(cacheKeys.gitCommitDetails(hash), () => bridge.git.getCommitDetails(hash), NEVER_CHANGES);

export const useGitAuthorAvatar = (email = '', hash = '') =>
  useGitQuery(cacheKeys.gitAuthorAvatar(email.toLowerCase()), () => bridge.git.getAuthorAvatar(email, hash), {
    enabled: email !== '',
    staleTime: FOREVER,
  });

export const useGitRemoteUrl = () => useGitQuery(cacheKeys.gitRemoteUrl(), () => bridge.git.getRemoteUrl());

export const useStashList = () =>
  useGitQuery(cacheKeys.gitStashList(), () => bridge.git.stashList(), {
    enabled: useGate(),
    refetchInterval: 75_000,
  });

/** A diff or conflict tab provides the repository that it was opened for, whichever is selected by now. */
export const GitRepoPathContext = createContext<string | null>(null);
export const useGitRepoPath = (): string | null => useContext(GitRepoPathContext);

/** A branch, a side of a merge and the working tree move on, so what they held is dropped with its view. */
const freshnessOf = (ref?: string | null) =>
  /^[0-9a-f]{40,64}\^?$/.test(ref ?? '') ? NEVER_CHANGES : { gcTime: 0 };

export function useGitBranchDiff(base = '', compare = '') {
  const repository = useGitRepoPath();
  return useGitQuery(
    cacheKeys.gitDiff(base, compare, repository),
    () => bridge.git.diffBranches(base, compare, repository ?? undefined),
    { enabled: Boolean(base && compare), gcTime: 0 },
  );
}

export function useGitFileAtRef(ref = '', path = '') {
  const repository = useGitRepoPath();
  return useGitQuery(
    cacheKeys.gitFileAtRef(ref, path, repository),
    () => bridge.git.getFileAtBranch(ref, path, repository ?? undefined),
    { enabled: Boolean(ref && path), ...freshnessOf(ref) },
  );
}

/** Null for a file that is missing. */
export function useWorkingFileText(path = '') {
  const repository = useGitRepoPath();
  const read = async () => {
    const root = repository ?? (await bridge.git.getRepoRoot());
    if (!root) throw new Error('Not a git repository');
    return bridge.files.read(`${root}/${path}`);
  };
  return useGitQuery(cacheKeys.gitWorkingFile(path, repository), read, {
    enabled: path !== '',
    ...freshnessOf(null),
  });
}

/** A null ref is the working tree. */
export function useGitFileBlob(ref: string | null | undefined, path = '') {
  const repository = useGitRepoPath();
  return useGitQuery(
    cacheKeys.gitFileBlob(ref, path, repository),
    () => bridge.git.getFileBlob(ref ?? null, path, repository ?? undefined),
    { enabled: ref !== undefined && path !== '', ...freshnessOf(ref) },
  );
}
