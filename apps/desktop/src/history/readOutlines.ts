import { lstat, open } from 'node:fs/promises';
import { withoutBodies } from './withoutBodies';

/**
 * Each file's text without its bodies; null for a link and for what can't be read. All pass through one buffer: a
 * hundred megabytes of new ones would have the garbage collector work longer than the reading takes.
 */
export async function readOutlines(paths: (string | null)[]): Promise<(string | null)[]> {
  let buffer = Buffer.alloc(0);
  async function read(path: string): Promise<string | null> {
    const found = await lstat(path);
    if (!found.isFile()) return null;
    if (buffer.length <= found.size) buffer = Buffer.allocUnsafeSlow(Math.ceil(found.size * 1.25) + 1);
    const file = await open(path);
    // A file that was replaced by a larger one meanwhile is cut here, doesn't parse, and is then read whole.
    const { bytesRead } = await file.read(buffer, 0, buffer.length, 0).finally(() => file.close());
    return withoutBodies(buffer.subarray(0, bytesRead));
  }

  const texts: (string | null)[] = [];
  for (const path of paths) texts.push(path && (await read(path).catch(() => null)));
  return texts;
}
