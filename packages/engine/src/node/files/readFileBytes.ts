import { readFile, stat } from 'node:fs/promises';

/** Opening a pipe blocks until somebody writes to it, and a device has no end. A few of them block all file access. */
export async function requireRegularFile(path: string): Promise<void> {
  if (!(await stat(path)).isFile()) throw new Error(`${path} is no file that can be read.`);
}

export async function readFileBytes(path: string): Promise<Buffer> {
  await requireRegularFile(path);
  return readFile(path);
}
