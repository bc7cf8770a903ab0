import { constants, createReadStream } from 'node:fs';
import { access, stat } from 'node:fs/promises';
import { isAbsolute, join } from 'node:path';
import { messageOf } from '@pelmor/contract';
import { requireRegularFile } from '../files/readFileBytes';
import type { StreamedContent } from '../http/exchange';

const isAbsolutePath = (path: string) =>
  process.platform === 'win32' ? /^([a-z]:[\\/]|[\\/]{2})/i.test(path) : isAbsolute(path);

/** Opens the files that requests name: relative ones in the project folder, when there is one. */
export function requestFileReader(projectFolder?: string): (path: string) => Promise<StreamedContent> {
  return async (path) => {
    const inProject = projectFolder && join(projectFolder, path);
    // "/data/body.bin" may be meant from the project's folder on.
    const places = inProject && isAbsolutePath(path) ? [path, inProject] : [inProject ?? path];
    let failure: unknown;
    for (const place of places) {
      try {
        return await openFile(place);
      } catch (error) {
        failure ??= error;
        if ((error as NodeJS.ErrnoException).code !== 'ENOENT') break;
      }
    }
    const reason = messageOf(failure);
    throw new Error(`The file "${path}" of this request can't be read (${reason}).`);
  };
}

async function openFile(path: string): Promise<StreamedContent> {
  await requireRegularFile(path);
  await access(path, constants.R_OK);
  const { size } = await stat(path);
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
