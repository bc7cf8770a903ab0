/*
 * Keeps the lock of each project in the query cache, under the project's folder. The first read,
 * the answer to a change and the event from the core all fill the same entry, so that the
 * components using the hook agree.
 */
import { useMutation, useQuery } from '@tanstack/react-query';
import { useEffect } from 'react';
import { bridge } from '../bridge';
import { cacheKeys } from '../cache/cacheKeys';
import { getQueryClient } from '../cache/queryClient';
import { useActiveProject } from './useAppState';

const setCachedLock = (projectRoot: string, locked: boolean): void => {
  getQueryClient().setQueryData(cacheKeys.projectLocked(projectRoot), locked);
};

/** Whether the window's project refuses every write, and how to change that. */
export function useProjectLock() {
  const projectRoot = useActiveProject();
  // Without a project the query is off. `locked` is then false, as it also is until the first
  // answer arrives.
  const { data: locked = false } = useQuery({
    queryKey: cacheKeys.projectLocked(projectRoot ?? ''),
    queryFn: () => bridge.project.getLocked(projectRoot ?? ''),
    enabled: projectRoot !== null,
  });
  const { mutateAsync: setLocked, isPending: isToggling } = useMutation({
    mutationFn: async (wanted: boolean) => {
      if (!projectRoot) return false;
      const answer = await bridge.project.setLocked(projectRoot, wanted);
      // What the core answers is cached, not what was wanted, so the cache follows the core even
      // where the two differ.
      setCachedLock(projectRoot, answer);
      return answer;
    },
  });
  // Any window may change it.
  useEffect(
    () =>
      bridge.project.onLockedChanged(({ projectRoot: changed, locked: now }) => setCachedLock(changed, now)),
    [],
  );
  return { projectRoot, locked, setLocked, toggle: () => setLocked(!locked), isToggling };
}
