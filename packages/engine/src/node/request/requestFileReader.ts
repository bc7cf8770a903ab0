import { createReadStream } from 'node:fs';
import { readFile, stat } from 'node:fs/promises';
import { isAbsolute, join } from 'node:path';
import type { StreamedContent } from '../http/exchange';

const isAbsolutePath = (path: string) =>
  process.platform === 'win32' ? /^([a-z]:[\\/]|[\\/]{2})/i.test(path) : isAbsolute(path);

/** Opens the files that requests name: relative ones in the project folder, when there is one. */
export function requestFileReader(projectFolder?: string): (path: string) => Promise<StreamedContent> {
  return async (path) => {
    if (!projectFolder) return openFile(path);
    const inProject = join(projectFolder, path);
    if (!isAbsolutePath(path)) return openFile(inProject);
    try {
      return await openFile(path);
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error;
      // "/data/body.bin" may be meant from the project's folder on.
      return openFile(inProject).catch(() => {
        throw error;
      });
    }
  };
}

async function openFile(path: string): Promise<StreamedContent> {
  const status = await stat(path);
  // A pipe has no size before it has been read; a folder fails here with its own error.
  if (!status.isFile()) return bytesAsContent(await readFile(path));
  const { size } = status;
  return {
    size,
    async *read() {
      if (size === 0) return;
      let read = 0;
      for await (const piece of createReadStream(path, { end: size - 1 })) {
        read += piece.length;
        yield piece;
      }
      if (read < size) throw new Error(`${path} became shorter while it was being sent.`);
    },
  };
}

const bytesAsContent = (bytes: Uint8Array): StreamedContent => ({
  size: bytes.length,
  async *read() {
    yield bytes;
  },
});
