/*
 * Moves entries on disk through the core, then brings the explorer and the caches in line with the
 * path mappings that come back. `moveEntries` handles what could be moved at once and offers a
 * toast for each conflict; its button runs `replace`, which forces that one move. Both go through
 * `followMove`.
 */
import type { Bridge, MoveConflict, PathMapping } from '@pelmor/contract';
import { toast } from 'sonner';
import { cacheKeys } from '../cache/cacheKeys';
import { refresh } from '../cache/refresh';
import { moveFiles } from '../file-system/projectFiles';
import { isInside, parentFolder } from '../helpers/paths';
import { boundBridge } from '../project/boundBridge';
import { openFolder, refreshFolders } from './folders';
import { followPaths, selectResult, useExplorerStore } from './useExplorerStore';

/** Shows a move where it left from and where it went to, and in the tabs of what was moved. */
async function followMove(mappings: PathMapping[], target: string): Promise<void> {
  // With `/p/a` moved to `/q/a`, a known `/p/a/b.txt` becomes `/q/a` plus `/b.txt`. Paths outside
  // the moved entries stay as they are.
  followPaths((path) => {
    const moved = mappings.find(({ oldPath }) => isInside(oldPath, path));
    return moved ? moved.newPath + path.slice(moved.oldPath.length) : path;
  });
  const sources = new Set(mappings.map(({ oldPath }) => parentFolder(oldPath)));
  const { expanded } = useExplorerStore.getState();
  // Matches against the new paths, so `followPaths` must have rewritten the open folders first.
  const movedFolders = expanded.filter((path) => mappings.some(({ newPath }) => isInside(newPath, path)));
  await Promise.all([
    refreshFolders(...sources, target, ...movedFolders),
    refresh(
      cacheKeys.panelTabs(),
      cacheKeys.tabContent(),
      cacheKeys.linkedBlock(),
      cacheKeys.fileExists(),
      cacheKeys.appState(),
    ),
  ]);
}

async function replace({ files }: Bridge, conflict: MoveConflict, target: string): Promise<void> {
  const { success, pathMappings, error } = await files.moveForce([conflict]);
  // Runs before success is looked at, so whatever did move is shown even when the rest failed.
  await followMove(pathMappings, target);
  if (!success) toast.error('Replace failed', { description: error || 'Unknown error' });
}

/** Moves files and folders into another folder. Names that are taken there are asked about. */
export async function moveEntries(paths: string[], target: string): Promise<void> {
  // One entry that is already in the target calls off the whole move, also for the others dragged
  // along.
  if (paths.length === 0 || paths.some((path) => parentFolder(path) === target)) return;
  const core = boundBridge();
  // Taken before the first await, so `selectResult` gets the selection from when the move began.
  const { selected } = useExplorerStore.getState();
  const { pathMappings, conflicts, error } = await moveFiles(core, { dragIds: paths, parentId: target });
  await openFolder(target);
  await followMove(pathMappings, target);
  if (error) toast.error('Move failed', { description: error });
  for (const conflict of conflicts) {
    toast.warning(`"${conflict.fileName}" already exists`, {
      description: 'A file with this name already exists in the target folder.',
      duration: 12_000,
      closeButton: true,
      action: { label: 'Replace', onClick: () => void replace(core, conflict, target) },
    });
  }
  const moved = pathMappings.map(({ newPath }) => newPath);
  if (moved.length > 0) selectResult(moved, selected);
}
