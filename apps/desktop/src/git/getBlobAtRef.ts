import type { FileBlobInfo } from '@pelmor/contract';
import { describeBlob } from '../disk/blobInfo';
import { BLOB_SNIFF_BYTES, pictureTypeOf } from '../disk/fileKind';
import { gitUnasked, gitUnaskedBytes } from './gitUnasked';

/** Git knows a submodule's commit by name only: the commit itself lies in another repository. */
async function describeSubmodule(topFolder: string, object: string, path: string): Promise<FileBlobInfo> {
  const missing = describeBlob(path, null);
  const isSideOfMerge = /^:\d:/.test(object);
  if (!isSideOfMerge) return missing;
  const commit = await gitUnasked(topFolder, ['rev-parse', '--verify', '--quiet', object]).catch(() => '');
  if (!commit.trim()) return missing;
  return {
    ...missing,
    exists: true,
    binary: true,
    category: 'binary',
    label: 'Submodule',
    commit: commit.trim(),
  };
}

/** What a file is at a commit, a branch or a side of a merge. */
export async function getBlobAtRef(topFolder: string, ref: string, path: string): Promise<FileBlobInfo> {
  const object = `${ref}:${path.replaceAll('\\', '/')}`;
  const size = object.startsWith('-')
    ? null
    : await gitUnasked(topFolder, ['cat-file', '-s', object]).then(Number, () => null);
  if (size === null) return describeSubmodule(topFolder, object, path);
  const isWhole = pictureTypeOf(path, size) !== null;
  const bytes = await gitUnaskedBytes(topFolder, ['cat-file', 'blob', object], {
    ...(!isWhole && { atMost: BLOB_SNIFF_BYTES }),
  }).catch(() => Buffer.alloc(0));
  return describeBlob(path, size, bytes, isWhole);
}
