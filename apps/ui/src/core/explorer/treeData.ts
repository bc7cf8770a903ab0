import type { FileTreeNode } from '@pelmor/contract';
import { isInside, parentFolder } from '../helpers/paths';

/** What the explorer has read of the project. A folder without a list in `folders` isn't loaded. */
export interface TreeData {
  folders: ReadonlyMap<string, readonly string[]>;
  entries: ReadonlyMap<string, FileTreeNode>;
}

export const emptyTree: TreeData = { folders: new Map(), entries: new Map() };

const isSame = (one: FileTreeNode | undefined, other: FileTreeNode): boolean =>
  one?.type === other.type &&
  one.git?.index === other.git?.index &&
  one.git?.working_dir === other.git?.working_dir;

const isSameList = (one: readonly string[] | undefined, other: readonly string[]): boolean =>
  one?.length === other.length && one.every((path, index) => path === other[index]);

function dropBelow(
  path: string,
  folders: Map<string, readonly string[]>,
  entries: Map<string, FileTreeNode>,
) {
  entries.delete(path);
  for (const child of folders.get(path) ?? []) dropBelow(child, folders, entries);
  folders.delete(path);
}

/** Takes in what folders hold now, those above before those below. The very same data when nothing is new. */
export function withChildren(
  data: TreeData,
  lists: Iterable<readonly [folder: string, children: readonly FileTreeNode[]]>,
): TreeData {
  const folders = new Map(data.folders);
  const entries = new Map(data.entries);
  let hasChanged = false;
  for (const [folder, children] of lists) {
    // Gone in the meantime: an answer about it would bring it back.
    if (folders.size > 0 && !folders.has(folder) && !entries.has(folder)) continue;
    const before = folders.get(folder);
    const paths = children.map(({ path }) => path);
    if (!isSameList(before, paths)) {
      const kept = new Set(paths);
      for (const gone of before ?? []) if (!kept.has(gone)) dropBelow(gone, folders, entries);
      folders.set(folder, paths);
      hasChanged = true;
    }
    for (const child of children) {
      const known = entries.get(child.path);
      if (isSame(known, child)) continue;
      if (known && known.type !== child.type) dropBelow(child.path, folders, entries);
      entries.set(child.path, child);
      hasChanged = true;
    }
  }
  return hasChanged ? { folders, entries } : data;
}

export function withoutEntries(data: TreeData, paths: readonly string[]): TreeData {
  const known = paths.filter((path) => data.entries.has(path));
  if (known.length === 0) return data;
  const folders = new Map(data.folders);
  const entries = new Map(data.entries);
  for (const path of known) dropBelow(path, folders, entries);
  for (const folder of new Set(known.map(parentFolder))) {
    const children = folders.get(folder);
    if (!children) continue;
    folders.set(
      folder,
      children.filter((child) => entries.has(child)),
    );
  }
  return { folders, entries };
}

/** The row for the keys once theirs is deleted: the next one of its folder, else the one before, else the folder. */
export function remainingNear(before: TreeData, now: TreeData, path: string): string | null {
  if (now.entries.has(path) || !before.entries.has(path)) return path;
  const folder = parentFolder(path);
  const rows = before.folders.get(folder) ?? [];
  const place = rows.indexOf(path);
  const isLeft = (row: string) => now.entries.has(row);
  const near = rows.slice(place).find(isLeft) ?? rows.slice(0, place).findLast(isLeft);
  return near ?? (before.entries.has(folder) ? remainingNear(before, now, folder) : null);
}

/** The loaded folder nearest above a path: there a new entry shows first. */
export function nearestLoadedFolder(data: TreeData, path: string): string | null {
  let folder = parentFolder(path);
  while (folder && !data.folders.has(folder)) {
    // It shows in its parent already, and is read when it is opened.
    if (data.entries.has(folder)) return null;
    folder = parentFolder(folder);
  }
  return folder || null;
}

/** Folders from the project down to the one that holds the path, without the project itself. */
export function foldersAbove(project: string, path: string): string[] {
  const folders: string[] = [];
  for (
    let folder = parentFolder(path);
    folder !== project && isInside(project, folder);
    folder = parentFolder(folder)
  ) {
    folders.unshift(folder);
  }
  return folders;
}
