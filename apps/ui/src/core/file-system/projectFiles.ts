/*
 * Reads the open project's file tree through the query cache and moves files, after which the
 * cached trees are refreshed.
 */
import type { Bridge } from '@pelmor/contract';
import { useQuery } from '@tanstack/react-query';
import { bridge } from '../bridge';
import { cacheKeys } from '../cache/cacheKeys';
import { refresh } from '../cache/refresh';
import { useActiveProject } from '../project/useAppState';

/** The open project's folder with its files. */
export function useFileTree() {
  const project = useActiveProject();
  return useQuery({
    queryKey: cacheKeys.fileTree(project ?? ''),
    // The empty string only satisfies the type: without a project the query is disabled.
    queryFn: () => bridge.files.tree(project ?? ''),
    enabled: project !== null,
    refetchInterval: false,
    gcTime: 0,
  });
}

export async function moveFiles(
  { files }: Bridge,
  { dragIds, parentId }: { dragIds: string[]; parentId: string },
) {
  const result = await files.move(dragIds, parentId);
  // Awaited, so callers go on after the refresh.
  await refresh(cacheKeys.fileTree());
  return result;
}
