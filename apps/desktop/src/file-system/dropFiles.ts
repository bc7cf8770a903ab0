/*
 * Puts dropped files and folders into a folder. Both exported functions hand their own write step
 * to `drop`, which checks the name, asks before something is replaced, and only then runs that
 * step. Failures and refusals come back as a result with `success: false` instead of a rejection.
 */
import { copyFile, lstat, mkdir, readdir, readlink, realpath, rm, stat, symlink } from 'node:fs/promises';
import { basename, dirname, join, resolve } from 'node:path';
import type { DropResult } from '@pelmor/contract';
import { pathInside, writeFileAtomic } from '@pelmor/engine/node';
import { checkedName } from '../disk/uniqueNames';
import { reasonOf } from '../log/reasonOf';
import { type Asker, askAbout } from '../windows/askAbout';

type Kind = 'file' | 'folder';

async function mayReplace(asker: Asker, path: string, kind: Kind, detail: string): Promise<boolean> {
  // `lstat` looks at a link itself, so a broken link also counts as taken, and a link to a folder
  // doesn't count as a folder.
  const taken = await lstat(path).catch(() => null);
  if (!taken) return true;
  // A folder may only merge into a real folder. A file may replace a file or a link, but not a
  // folder.
  if (taken.isDirectory() !== (kind === 'folder')) {
    throw new Error(`"${basename(path)}" already exists, and is no ${kind} that could be replaced.`);
  }
  const choice = await askAbout(asker, {
    type: 'warning',
    buttons: ['Replace', 'Cancel'],
    defaultId: 1,
    cancelId: 1,
    title: 'Replace?',
    message: `"${basename(path)}" already exists in this folder.`,
    detail,
  });
  // The answer is the index of the button, and closing the dialog gives 1, which is Cancel.
  return choice === 0;
}

async function drop(
  asker: Asker,
  folder: string,
  name: string,
  kind: Kind,
  detail: string,
  write: (path: string) => Promise<void>,
): Promise<DropResult> {
  try {
    const path = join(folder, checkedName(name));
    if (!(await mayReplace(asker, path, kind, detail))) {
      // `isKept` sets the user's own refusal apart from a real failure.
      return { success: false, error: `"${name}" was left as it is.`, isKept: true };
    }
    await write(path);
    return { success: true, name, path };
  } catch (failure) {
    return { success: false, error: reasonOf(failure) };
  }
}

/** What is dropped replaces a link itself, not the file that it leads to. */
async function removeLink(path: string): Promise<void> {
  if ((await lstat(path).catch(() => null))?.isSymbolicLink()) await rm(path);
}

export const dropFile = (
  asker: Asker,
  folder: string,
  name: string,
  bytes: Uint8Array,
): Promise<DropResult> =>
  drop(asker, folder, name, 'file', 'The dropped file takes its place.', async (path) => {
    await removeLink(path);
    await writeFileAtomic(path, bytes);
  });

/**
 * Links to files become files. Links to folders stay links, since they may lead round in circles. Pipes and the like
 * are left out.
 */
async function copyFolder(from: string, to: string, top = from): Promise<void> {
  // An existing folder is accepted, so the copy merges into it: files that only the old folder has
  // stay.
  await mkdir(to, { recursive: true });
  for (const entry of await readdir(from, { withFileTypes: true })) {
    const source = join(from, entry.name);
    const copy = join(to, entry.name);
    // Needed before both kinds of copy: copyFile would write through a link into the file it leads
    // to, and mkdir would accept a link to a folder and fill that one.
    await removeLink(copy);
    // An entry that is a link is no directory here, whatever it leads to, so the recursion never
    // follows one.
    if (entry.isDirectory()) await copyFolder(source, copy, top);
    else if ((await stat(source).catch(() => null))?.isFile()) await copyFile(source, copy);
    else if (entry.isSymbolicLink()) {
      const target = await readlink(source);
      const leadsTo = resolve(dirname(source), target);
      await rm(copy, { force: true });
      // A target inside the dropped folder keeps its wording and so leads into the copy. Others
      // become absolute, since a relative path would lead elsewhere from the new place. With
      // `/a/d` dropped, `..` in `/a/d/inner` stays, while `../../x` becomes `/a/x`.
      await symlink(pathInside(top, leadsTo) === undefined ? leadsTo : target, copy);
    }
  }
}

export const dropFolder = (asker: Asker, folder: string, source: string): Promise<DropResult> => {
  const detail = 'Its files of the same names are replaced.';
  return drop(asker, folder, basename(source), 'folder', detail, async (path) => {
    // Links may hide that one lies in the other.
    const [from, into] = await Promise.all([realpath(source), realpath(folder)]);
    if (pathInside(from, join(into, basename(path))) !== undefined) {
      throw new Error(`"${basename(source)}" can't be copied into itself.`);
    }
    await copyFolder(from, path);
  });
};
