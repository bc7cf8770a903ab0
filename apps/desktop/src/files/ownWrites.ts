import { createHash } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import { resolve } from 'node:path';

const digest = (text: string | Uint8Array): string => createHash('sha1').update(text).digest('base64');

/** What the core last wrote to a document, until something else is found there. */
const written = new Map<string, string>();

export const markSelfWrite = (path: string, text: string): void => {
  written.set(resolve(path), digest(text));
};

/** Whether a changed document holds just what the core wrote: then nobody needs to hear of it. */
export async function isOwnWrite(path: string): Promise<boolean> {
  const own = written.get(path);
  if (!own) return false;
  const found = await readFile(path).then(digest, () => null);
  if (found === own) return true;
  if (written.get(path) === own) written.delete(path);
  return false;
}
