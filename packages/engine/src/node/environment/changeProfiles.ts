import { access, mkdir, rename, rm, writeFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { isMissing, queueForFile } from '../files/fileQueue';
import { PELMOR_FOLDER, profileFileNames, refuseLinkedPelmorFolder } from './profileFiles';

// Each half may also have a copy of an earlier version in the folder's root; it belongs to the profile as well.

/** Creates a profile's two files, empty. Files that exist are kept. */
export async function createProfile(folder: string, name: string): Promise<void> {
  await refuseLinkedPelmorFolder(folder);
  await mkdir(join(folder, PELMOR_FOLDER), { recursive: true });
  const { publicFile, privateFile } = profileFileNames(name);
  for (const [file, mode] of [[publicFile], [privateFile, 0o600]] as const) {
    // An empty file beside an older copy would hide what the copy holds.
    if (await exists(join(folder, basename(file)))) continue;
    await writeFile(join(folder, file), '', { flag: 'wx', mode }).catch((error) => {
      if (error.code !== 'EEXIST') throw error;
    });
  }
}

export async function deleteProfile(folder: string, name: string): Promise<void> {
  const files = profileFiles(folder, name);
  return queueForFile(files[0], async () => {
    await refuseLinkedPelmorFolder(folder);
    for (const file of files) await rm(file, { force: true });
  });
}

/** Renames all of a profile's files or none, and never onto a file that exists. */
export async function renameProfile(folder: string, oldName: string, newName: string): Promise<void> {
  const files = profileFiles(folder, oldName);
  const targets = profileFiles(folder, newName);
  const pairs = files.map((file, index) => [file, targets[index] ?? file] as const);
  return queueForFile(files[0], async () => {
    await refuseLinkedPelmorFolder(folder);
    for (const target of targets) {
      if (await exists(target)) throw new Error(`There is already a profile "${newName}".`);
    }
    const renamed: (readonly [string, string])[] = [];
    try {
      for (const [file, target] of pairs) {
        if (!(await exists(file))) continue;
        await rename(file, target);
        renamed.push([file, target]);
      }
    } catch (error) {
      for (const [file, target] of renamed) await rename(target, file).catch(() => {});
      throw error;
    }
  });
}

function profileFiles(folder: string, name: string): [string, string, string, string] {
  const { publicFile, privateFile } = profileFileNames(name);
  return [
    join(folder, publicFile),
    join(folder, privateFile),
    join(folder, basename(publicFile)),
    join(folder, basename(privateFile)),
  ];
}

const exists = (path: string): Promise<boolean> =>
  access(path).then(
    () => true,
    (error) => !isMissing(error),
  );
