import { copyFile, mkdir, writeFile } from 'node:fs/promises';
import { basename, dirname, join, parse } from 'node:path';
import type { CreatedEntry } from '@pelmor/contract';
import { requireRegularFile } from '@pelmor/engine/node';

const FORBIDDEN = /[<>:"/\\|?*]/;

/** The name of one entry: nothing that would lead to another folder. */
export function checkedName(name: string): string {
  if (
    typeof name !== 'string' ||
    !name.trim() ||
    FORBIDDEN.test(name) ||
    name.includes('\0') ||
    /^\.{1,2}$/.test(name)
  ) {
    throw new Error('Invalid name');
  }
  return name;
}

const isTaken = (failure: unknown) => (failure as NodeJS.ErrnoException).code === 'EEXIST';

/** Makes an entry under the first name that is free: the making itself fails when a name is taken. */
async function createUnique(
  folder: string,
  candidate: (counter: number) => string,
  make: (path: string) => Promise<unknown>,
): Promise<CreatedEntry> {
  await mkdir(folder, { recursive: true });
  for (let counter = 0; ; counter += 1) {
    const name = candidate(counter);
    const path = join(folder, name);
    try {
      await make(path);
      return { path, name };
    } catch (failure) {
      if (!isTaken(failure)) throw failure;
    }
  }
}

const makeEmptyFile = (path: string) => writeFile(path, '', { flag: 'wx' });

const numbered =
  (stem: string, ending: string, separator = ' ') =>
  (counter: number): string =>
    counter === 0 ? stem + ending : `${stem}${separator}${counter}${ending}`;

const numberedFile = (name: string) => {
  const { name: stem, ext } = parse(name);
  return numbered(stem, ext);
};

export const createUniqueDocument = (folder: string, name: string, text = ''): Promise<CreatedEntry> =>
  createUnique(folder, numbered(checkedName(name).replace(/\.pelm$/, ''), '.pelm'), (path) =>
    writeFile(path, text, { flag: 'wx' }),
  );

export const createUniqueFile = (folder: string, name: string): Promise<CreatedEntry> =>
  createUnique(folder, numberedFile(checkedName(name)), makeEmptyFile);

export const createUniqueFolder = (parent: string, name: string): Promise<CreatedEntry> =>
  createUnique(parent, numbered(checkedName(name), '', '-'), (path) => mkdir(path));

/** A copy beside its source. */
export async function copyFileUnique(source: string, name = basename(source)): Promise<CreatedEntry> {
  await requireRegularFile(source);
  return createUnique(dirname(source), numberedFile(checkedName(name)), (path) =>
    // COPYFILE_EXCL
    copyFile(source, path, 1),
  );
}
