import { createHash } from 'node:crypto';
import { resolve } from 'node:path';
import { readFileBytes } from '@pelmor/engine/node';

const digest = (text: string | Uint8Array): string => createHash('sha1').update(text).digest('base64');

/** What the core last wrote to each document, until something else is found there. */
const written = new Map<string, string[]>();

/** Writes a document's text in silence: the watcher reports only what others write. */
export async function writeSilently(path: string, text: string, write: () => Promise<void>): Promise<void> {
  const key = resolve(path);
  const own = digest(text);
  // Until the new text is in its place, the one before may still be found there.
  written.set(key, [...(written.get(key) ?? []), own]);
  await write();
  written.set(key, [own]);
}

/** Whether a changed document holds just what the core wrote: then nobody needs to hear of it. */
export async function isOwnWrite(path: string): Promise<boolean> {
  const before = written.get(path);
  if (!before) return false;
  const found = await readFileBytes(path).then(digest, () => '');
  // The next text may have come while this one was read.
  if (before.includes(found) || written.get(path)?.includes(found)) return true;
  if (written.get(path) === before) written.delete(path);
  return false;
}
