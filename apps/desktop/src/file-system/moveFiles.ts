/*
 * Renames and moves files and folders on disk, then brings the rest of the app in line with the
 * new paths. Each operation lists the affected files while the old paths can still be read, moves
 * through moveBetweenWrites, then clears the tree cache, updates open tabs and the .gitignore, and
 * last offers to update references in documents. The moves keep two lists: the paths moved as
 * such, for tabs, and the single files below them, for references. A move that fails is reported
 * in the result, beside what was moved before it.
 */
import type { Dirent } from 'node:fs';
import { lstat, mkdir, readdir, rename, rm } from 'node:fs/promises';
import { basename, dirname, extname, join } from 'node:path';
import type { MoveConflict, MoveForceResult, MoveResult, PathMapping, RenameResult } from '@pelmor/contract';
import { pathInside } from '@pelmor/engine/node';
import { moveBetweenWrites } from '../disk/moveBetweenWrites';
import { isNameTaken } from '../disk/pathExists';
import { checkedName } from '../disk/uniqueNames';
import { moveExceptions } from '../git/gitignore';
import { appLogger, messageOf } from '../log/appLogger';
import { reasonOf } from '../log/reasonOf';
import { windowEventBroadcaster } from '../log/windowEventBroadcaster';
import type { Asker } from '../windows/askAbout';
import { clearFileTreeCache } from './fileTree';
import { followMovedTabs } from './followMovedTabs';
import { offerReferenceUpdate } from './offerReferenceUpdate';

/**
 * The folder comes first. movePaths relies on a path not being below itself: its filter tests each
 * source against the whole list, itself included, and would otherwise drop them all.
 */
const isBelow = (folder: string, path: string) => Boolean(pathInside(folder, path));

/** A file's own move, or that of every file below a folder. Folders that can't be read move without their list. */
export async function collectPathMappings(
  oldPath: string,
  newPath: string,
  mappings: PathMapping[] = [],
  found: Pick<Dirent, 'isFile' | 'isDirectory'> | null = null,
): Promise<PathMapping[]> {
  // Children bring their Dirent from readdir, so only the top path needs an lstat. Neither follows
  // links, so a symbolic link is neither file nor folder here and gets no mapping.
  const entry = found ?? (await lstat(oldPath));
  if (entry.isFile()) mappings.push({ oldPath, newPath });
  else if (entry.isDirectory()) {
    for (const child of await readdir(oldPath, { withFileTypes: true }).catch(() => [])) {
      // Each level adds to the same list. Moving /a/x to /b/x with a file sub/1.txt inside gives
      // one mapping, /a/x/sub/1.txt to /b/x/sub/1.txt.
      await collectPathMappings(join(oldPath, child.name), join(newPath, child.name), mappings, child);
    }
  }
  return mappings;
}

/**
 * Takes the moved paths themselves and, apart from them, the files they contained. A .gitignore
 * that can't be changed is only logged, since the files have already moved.
 */
async function followMoves(moves: PathMapping[], files: PathMapping[]): Promise<void> {
  clearFileTreeCache();
  await followMovedTabs(moves);
  await moveExceptions(moves, files).catch((failure) =>
    appLogger.warn('git', 'The .gitignore was left as it is', messageOf(failure)),
  );
}

/** The move is done, and its tabs know: a draft saved during the question goes to the new place. */
async function followReferences(mappings: PathMapping[], asker: Asker): Promise<void> {
  // An error here must not reach the caller: renamePath would then report a finished rename as
  // failed. It becomes a warning in the window instead.
  try {
    await offerReferenceUpdate(mappings, asker);
  } catch (failure) {
    windowEventBroadcaster.emitEvent('toast:warning', {
      title: 'References were not updated',
      description: messageOf(failure),
    });
  }
}

export async function renamePath(path: string, newName: string, asker: Asker): Promise<RenameResult> {
  try {
    checkedName(newName);
    const isFolder = (await lstat(path)).isDirectory();
    // A file keeps its extension when the new name has none: "notes" for a.pelm becomes
    // notes.pelm. A folder's name is taken as typed.
    const name = isFolder || extname(newName) ? newName : newName + extname(path);
    const target = join(dirname(path), name);
    // From Readme.md to README.md, a disk that ignores case would find the target taken by the
    // file itself. Such a change skips the check below and is checked in renameCase.
    const isSameName = path.toLowerCase() === target.toLowerCase();
    if (!isSameName && (await isNameTaken(target))) {
      return {
        success: false,
        error: `A ${isFolder ? 'folder' : 'file'} with this name already exists`,
      };
    }
    const { project } = asker;
    // This has to be read before the move, while the old path exists. Outside the project the list
    // stays empty, and then no question about references follows.
    const mappings = project && isBelow(project, path) ? await collectPathMappings(path, target) : [];
    const move = { oldPath: path, newPath: target };
    await moveBetweenWrites(move, () =>
      isSameName && path !== target ? renameCase(path, target) : rename(path, target),
    );
    await followMoves([move], mappings);
    await followReferences(mappings, asker);
    return { success: true, data: { path: target, name } };
  } catch (failure) {
    return { success: false, error: reasonOf(failure) };
  }
}

/** Some disks take two names that differ only in case for one, and then a direct rename does nothing. */
async function renameCase(path: string, target: string): Promise<void> {
  // The folder lists names as they are stored. If both spellings are in it, they are two separate
  // files, and the rename would replace one of them.
  const names = await readdir(dirname(path));
  if (names.includes(basename(path)) && names.includes(basename(target))) {
    throw new Error(`"${basename(target)}" already exists`);
  }
  // The detour stays in the same folder, so both steps are plain renames on one disk.
  const between = join(dirname(path), `.__rename_temp__${Date.now()}`);
  await rename(path, between);
  try {
    await rename(between, target);
  } catch (failure) {
    // Puts the old name back, so that a failed second step doesn't leave the file under the
    // temporary name.
    await rename(between, path);
    throw failure;
  }
}

/** Moves what finds its name free in the target; the rest is reported, not replaced. */
export async function movePaths(sources: string[], folder: string, asker: Asker): Promise<MoveResult> {
  const moved: string[] = [];
  const conflicts: MoveConflict[] = [];
  const pathMappings: PathMapping[] = [];
  const references: PathMapping[] = [];
  // Declared outside the try so that the catch can name the item that stopped the run.
  let fileName = '';
  try {
    // What lies inside another chosen folder goes with it.
    for (const source of sources.filter((path) => !sources.some((other) => isBelow(other, path)))) {
      fileName = basename(source);
      const targetPath = join(folder, fileName);
      // The throw ends the run: earlier sources stay moved, later ones are not tried.
      if (folder === source || isBelow(source, folder)) throw new Error("It can't be moved into itself.");
      if (await isNameTaken(targetPath)) {
        // A source that already lies in this folder finds itself at the target. It is skipped
        // without being reported as a conflict.
        if (targetPath !== source) conflicts.push({ dragId: source, targetPath, fileName });
        continue;
      }
      await collectPathMappings(source, targetPath, references);
      await moveTo(source, targetPath);
      pathMappings.push({ oldPath: source, newPath: targetPath });
      moved.push(source);
    }
  } catch (failure) {
    const error = `"${fileName}" was not moved. ${reasonOf(failure)}`;
    return { success: false, moved, conflicts, pathMappings, error };
  } finally {
    // This runs after an error too, so that tabs of what was moved before it still follow.
    await followMoves(pathMappings, references);
  }
  await followReferences(references, asker);
  return { success: true, moved, conflicts, pathMappings };
}

/** Moves over files that are in the way; a folder is never replaced. */
export async function movePathsForce(conflicts: MoveConflict[], asker: Asker): Promise<MoveForceResult> {
  const pathMappings: PathMapping[] = [];
  const references: PathMapping[] = [];
  try {
    for (const { dragId: source, targetPath } of conflicts) {
      // A target that can't be looked up counts as free, and the move goes on.
      const taken = await lstat(targetPath).catch(() => null);
      if (taken?.isDirectory()) throw new Error(`Cannot replace folder "${basename(targetPath)}"`);
      await collectPathMappings(source, targetPath, references);
      // Renaming replaces the file in one step, and only when the source is there.
      await moveTo(source, targetPath);
      pathMappings.push({ oldPath: source, newPath: targetPath });
    }
  } catch (failure) {
    return { success: false, pathMappings, error: reasonOf(failure) };
  } finally {
    await followMoves(pathMappings, references);
  }
  await followReferences(references, asker);
  return { success: true, pathMappings };
}

/**
 * renamePath goes without the copying fallback, since its target lies in the same folder as its
 * source.
 */
const moveTo = (source: string, target: string): Promise<void> =>
  moveBetweenWrites({ oldPath: source, newPath: target }, () => renameOrCopy(source, target));

/** Between two disks a rename fails, so the copy is made whole beside the target first. */
async function renameOrCopy(source: string, target: string): Promise<void> {
  try {
    await rename(source, target);
  } catch (failure) {
    // EXDEV is the code for a rename across file systems. Other failures go on to the caller.
    if ((failure as NodeJS.ErrnoException).code !== 'EXDEV') throw failure;
    const { cp } = await import('node:fs/promises');
    const beside = join(dirname(target), `.pelmor-move-${Date.now()}`);
    await mkdir(dirname(target), { recursive: true });
    try {
      // verbatimSymlinks keeps the text of each link as it is, so relative links stay relative.
      await cp(source, beside, { recursive: true, errorOnExist: true, verbatimSymlinks: true });
      // The copy lies in the target's folder, so this is a rename within one disk, and it can
      // replace a file that movePathsForce found there.
      await rename(beside, target);
    } catch (copyFailure) {
      await rm(beside, { recursive: true, force: true });
      throw copyFailure;
    }
    // The source goes last: until the target is complete, it is the only whole copy.
    await rm(source, { recursive: true });
  }
}
