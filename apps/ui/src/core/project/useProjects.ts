/*
 * Lists, switches, opens and removes projects by way of the core. Switching and opening both ask
 * the core first and run `onActiveProjectChanged` only when it agrees, so the refresh comes after
 * the change.
 */
import { useMutation, useQuery } from '@tanstack/react-query';
import { bridge } from '../bridge';
import { cacheKeys } from '../cache/cacheKeys';
import { onActiveProjectChanged } from './onActiveProjectChanged';

/**
 * Asks the core on each call. Only `useProjects` puts the answer in the cache.
 */
export const fetchProjects = () => bridge.state.getProjects();

export const useProjects = () => useQuery({ queryKey: cacheKeys.projects(), queryFn: fetchProjects });

export async function switchActiveProject(path: string): Promise<void> {
  // A falsy answer leaves the window's caches and panels as they are.
  if (await bridge.state.setActiveProject(path)) await onActiveProjectChanged(path);
}

/** Lets the user choose a folder; false when they cancel, or when another window already shows it. */
export async function openProject(startIn?: string): Promise<boolean> {
  const path = await bridge.state.openProject(startIn);
  if (path) await onActiveProjectChanged(path);
  return Boolean(path);
}

export const removeRecentProject = (path: string) => bridge.state.removeProjectFromList(path);

export const useSetActiveProject = () => useMutation({ mutationFn: switchActiveProject });
export const useOpenProject = () => useMutation({ mutationFn: openProject });
