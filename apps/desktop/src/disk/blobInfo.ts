/*
 * Describes a file by size, kind and label, and embeds small pictures as data URLs.
 * `readWorkingTreeBlob` reads only as much as the kind calls for, then hands the bytes to
 * `describeBlob`.
 */
import { open, readFile, stat } from 'node:fs/promises';
import { resolve, sep } from 'node:path';
import type { FileBlobInfo } from '@pelmor/contract';
import { BLOB_SNIFF_BYTES, classifyFileKind, isBinaryFileKind, labelOf, pictureTypeOf } from './fileKind';

export function describeBlob(
  path: string,
  size: number | null,
  sample?: Uint8Array,
  isWhole = false,
): FileBlobInfo {
  const category = classifyFileKind(path, sample);
  // A sample cut short would give a broken picture, so only whole content is embedded.
  const picture = isWhole && pictureTypeOf(path, size ?? 0);
  return {
    exists: size !== null,
    size: size ?? 0,
    binary: isBinaryFileKind(category, path),
    category,
    label: labelOf(category, path),
    ...(picture && sample && { dataUrl: `data:${picture};base64,${Buffer.from(sample).toString('base64')}` }),
  };
}

/** What a file of the working tree is; one outside the folder counts as missing. */
export async function readWorkingTreeBlob(root: string, path: string): Promise<FileBlobInfo> {
  const folder = resolve(root);
  const file = resolve(folder, path);
  const found = await stat(file).catch(() => null);
  // The separator matters: with the root `/a/repo`, the path `/a/repo2/x` would otherwise pass. A
  // root such as `/` already ends with one.
  const isInside = file.startsWith(folder.endsWith(sep) ? folder : folder + sep);
  if (!isInside || !found?.isFile()) return describeBlob(path, null);
  if (pictureTypeOf(path, found.size)) return describeBlob(path, found.size, await readFile(file), true);
  return describeBlob(path, found.size, await readStart(file));
}

async function readStart(path: string): Promise<Uint8Array> {
  const file = await open(path, 'r');
  try {
    const { buffer, bytesRead } = await file.read(Buffer.alloc(BLOB_SNIFF_BYTES), 0, BLOB_SNIFF_BYTES, 0);
    // The unread rest of the buffer is zeros, which would make a short text look binary.
    return buffer.subarray(0, bytesRead);
  } finally {
    await file.close();
  }
}
