import { constants, createReadStream } from 'node:fs';
import { access, realpath, stat } from 'node:fs/promises';
import { isAbsolute, join } from 'node:path';
import { messageOf } from '@pelmor/contract';
import { requireRegularFile } from '../files/readFileBytes';
import { leadsOutOf } from '../files/refuseLinkOut';
import type { StreamedContent } from '../http/exchange';

const isAbsolutePath = (path: string) =>
  process.platform === 'win32' ? /^([a-z]:[\\/]|[\\/]{2})/i.test(path) : isAbsolute(path);

/**
 * Opens the files that requests name: relative ones in the project folder, which they can't leave. A document may be a
 * stranger's, so `allowsOutside` is asked before any other file is sent.
 */
export function requestFileReader(
  projectFolder?: string,
  allowsOutside: (path: string) => Promise<boolean> | boolean = () => false,
): (path: string) => Promise<StreamedContent> {
  const findFile = async (place: string, isNamed: boolean) => {
    const file = await realpath(place);
    await requireRegularFile(file);
    const isOutside = !projectFolder || leadsOutOf(projectFolder, file);
    if (isOutside && !(isNamed && (await allowsOutside(file))))
      throw new Error(`${file} lies outside the project`);
    return file;
  };
  return async (path) => {
    const inProject = projectFolder && join(projectFolder, path);
    // "/data/body.bin" may be meant from the project's folder on.
    const places = inProject && isAbsolutePath(path) ? [path, inProject] : [inProject ?? path];
    let failure: unknown;
    for (const place of places) {
      try {
        return await openFile(await findFile(place, place !== inProject));
      } catch (error) {
        failure ??= error;
        if ((error as NodeJS.ErrnoException).code !== 'ENOENT') break;
      }
    }
    const reason = messageOf(failure).replace(/\.$/, '');
    throw new Error(`The file "${path}" of this request can't be sent (${reason}).`);
  };
}

async function openFile(path: string): Promise<StreamedContent> {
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
