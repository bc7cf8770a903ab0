import { constants } from 'node:buffer';
import { readFileSync, type Stats, statSync } from 'node:fs';
import { readFile, stat } from 'node:fs/promises';
import { basename } from 'node:path';

/** Opening a pipe blocks until somebody writes to it, and a device has no end. A few of them block all file access. */
export async function requireRegularFile(path: string): Promise<void> {
  requireRegular(path, await stat(path));
}

function requireRegular(path: string, found: Stats): void {
  if (!found.isFile()) throw new Error(`${path} is no file that can be read.`);
}

/** No longer text fits into a string. Reading a file to find that out takes seconds and gigabytes. */
export const MOST_BYTES_OF_TEXT = constants.MAX_STRING_LENGTH;

function requireReadable(path: string, found: Stats): void {
  requireRegular(path, found);
  if (found.size > MOST_BYTES_OF_TEXT) throw new Error(`${path} is too large to be read.`);
}

/** For the command line, which has nothing else to do meanwhile, and for libraries that can't wait. */
export function readTextSync(path: string): string {
  requireReadable(path, statSync(path));
  return readFileSync(path, 'utf8');
}

export async function readFileBytes(path: string): Promise<Buffer> {
  requireReadable(path, await stat(path));
  return readFile(path);
}

export const readIfThere = (path: string): Promise<Buffer | null> =>
  readFileBytes(path).catch((failure: NodeJS.ErrnoException) => {
    if (failure.code === 'ENOENT') return null;
    throw failure;
  });

/** For text that is changed and written back. What isn't UTF-8 would come back altered in places nobody changed. */
export async function readForChange(path: string): Promise<string | null> {
  const bytes = await readIfThere(path);
  const text = bytes?.toString('utf8') ?? null;
  if (text && !bytes?.equals(Buffer.from(text)))
    throw new Error(`${basename(path)} isn't UTF-8 text, so it was left as it is.`);
  return text;
}
