import { randomUUID } from 'node:crypto';
import { type FileHandle, open, unlink } from 'node:fs/promises';
import { join } from 'node:path';

export interface NamelessFile {
  /** Reads from the beginning, whatever was written. */
  reader: FileHandle;
  /** Appends. */
  writer: FileHandle;
  close: () => Promise<unknown>;
}

/**
 * In place of a pipe to another program, which would kill it when the core ends. Its name is taken from it at once: nobody
 * else can open it, and its content is gone with the last process that uses it.
 */
export async function createNamelessFile(folder: string): Promise<NamelessFile> {
  const path = join(folder, `pelmor-${randomUUID()}`);
  const writer = await open(path, 'ax', 0o600);
  try {
    const reader = await open(path, 'r');
    return { reader, writer, close: () => Promise.all([reader.close(), writer.close()]) };
  } finally {
    await unlink(path);
  }
}
