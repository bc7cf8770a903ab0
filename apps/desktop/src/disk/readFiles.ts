import { isUtf8 } from 'node:buffer';
import { createHash } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { lstat, open, readdir, realpath, stat } from 'node:fs/promises';
import { basename, join, resolve } from 'node:path';
import type { DocumentText, FileChunk, FileHash, FileStat, LoadedFile } from '@pelmor/contract';
import { countLines, findPelmFences, withoutFences } from '@pelmor/document';
import {
  INHERITED_DOCUMENT,
  pathInside,
  readFileBytes,
  readIfThere,
  refuseInheritedLinkOut,
  requireRegularFile,
} from '@pelmor/engine/node';
import { lookup } from 'mime-types';
import { messageOf } from '../log/appLogger';
import { countTrailingPartial, decodeText, encodingOf } from './decodeText';

const isFile = (path: string): Promise<boolean> =>
  stat(path).then(
    (found) => found.isFile(),
    () => false,
  );

export async function readText(path: string): Promise<string | null> {
  const bytes = await readIfThere(path);
  return bytes && decodeText(bytes);
}

export async function readChunk(path: string, offset: number, length: number): Promise<FileChunk> {
  await requireRegularFile(path);
  const file = await open(path, 'r');
  try {
    const { size } = await file.stat();
    const wanted = Math.min(length, size - offset);
    if (wanted <= 0) return { content: '', done: true };
    const { buffer, bytesRead } = await file.read(Buffer.alloc(wanted), 0, wanted, offset);
    const bytes = buffer.subarray(0, bytesRead);
    const encoding = await encodingOf(file);
    const held = offset + bytesRead >= size ? 0 : countTrailingPartial(bytes, encoding);
    const kept = held === bytesRead ? bytesRead : bytesRead - held;
    const nextOffset = offset + kept;
    return {
      content: new TextDecoder(encoding, { ignoreBOM: encoding === 'utf-8' }).decode(bytes.subarray(0, kept)),
      bytesRead: kept,
      nextOffset,
      done: nextOffset >= size,
      totalSize: size,
      ...((encoding !== 'utf-8' || !isUtf8(bytes.subarray(0, kept))) && { notUtf8: true }),
    };
  } finally {
    await file.close();
  }
}

export const loadFiles = (paths: string[], project: string | null, absolute = false): Promise<LoadedFile[]> =>
  Promise.all(
    paths.map(async (path): Promise<LoadedFile> => {
      const fullPath = absolute ? path : join(project ?? '', path);
      const fileName = basename(fullPath);
      try {
        const data = new Uint8Array(await readFileBytes(fullPath));
        return { fullPath, fileName, mimeType: lookup(fileName) || 'application/octet-stream', data };
      } catch (failure) {
        return { fullPath, fileName, mimeType: null, data: null, error: messageOf(failure) };
      }
    }),
  );

export async function statFile(path: string): Promise<FileStat> {
  try {
    const { size, mtimeMs } = await stat(path);
    return { size, mtime: mtimeMs, exists: true };
  } catch {
    return { exists: false };
  }
}

export async function hashFile(path: string): Promise<FileHash> {
  if (!(await isFile(path))) return { exists: false };
  try {
    const hash = createHash('sha256');
    let size = 0;
    for await (const piece of createReadStream(path)) {
      hash.update(piece);
      size += piece.length;
    }
    return { exists: true, hash: hash.digest('hex'), size };
  } catch {
    return { exists: false };
  }
}

/** Every document below a folder, depth first. */
export async function readDocuments(folder: string): Promise<DocumentText[]> {
  const documents: DocumentText[] = [];
  for (const entry of await readdir(folder, { withFileTypes: true })) {
    const filePath = join(folder, entry.name);
    if (entry.isDirectory()) documents.push(...(await readDocuments(filePath)));
    else if (entry.name.endsWith('.pelm') && (await isFile(filePath))) {
      documents.push({ filePath, filename: entry.name, content: String(await readFileBytes(filePath)) });
    }
  }
  return documents;
}

export const inheritedConfigOf = (folder: string): string => join(folder, INHERITED_DOCUMENT);

/** Also true for what can't be read, such as a link that leads nowhere: a request must not go out without it unnoticed. */
const isThere = (path: string): Promise<boolean> =>
  lstat(path).then(
    () => true,
    ({ code }: NodeJS.ErrnoException) => code !== 'ENOENT',
  );

/** The inherited documents that hold for one, the project's own first. */
export async function resolveInheritedChain(document: string, projectRoot: string): Promise<string[]> {
  const root = resolve(projectRoot);
  const chain: string[] = [];
  for (let folder = resolve(document, '..'); ; folder = resolve(folder, '..')) {
    chain.unshift(inheritedConfigOf(folder));
    if (folder === root || folder === resolve(folder, '..')) break;
  }
  const found = await Promise.all(chain.map(isThere));
  const documents = chain.filter((_, index) => found[index]);
  for (const path of documents) refuseInheritedLinkOut(root, path);
  return documents;
}

/** Pages read linked and inherited documents whole: more prose than this would freeze the window for seconds. */
const MOST_LINES_OF_PROSE = 20_000;

/** A document that another one links to or inherits: documents are other people's text, so it must lie in the project. */
export async function readProjectText(project: string | null, path: string): Promise<string> {
  const [folder, file] = await Promise.all([project && realpath(project), realpath(path)]);
  if (!folder || pathInside(folder, file) === undefined) {
    throw new Error(`${path} lies outside the project, so it is not read.`);
  }
  const text = (await readFileBytes(path)).toString('utf8');
  if (countLines(withoutFences(text, findPelmFences(text))) > MOST_LINES_OF_PROSE)
    throw new Error(`${path} is too long to be read with another document.`);
  return text;
}
