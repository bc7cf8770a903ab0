import type { FileBlobInfo } from '@pelmor/contract';
import { describeBlob } from '../disk/blobInfo';
import { BLOB_SNIFF_BYTES, pictureTypeOf } from '../disk/fileKind';
import { gitUnasked, gitUnaskedBytes } from './gitUnasked';
import { describeRepository, submoduleCommitAt } from './submodules';

/** What a file is at a commit, a branch or a side of a merge. */
export async function getBlobAtRef(topFolder: string, ref: string, path: string): Promise<FileBlobInfo> {
  const object = `${ref}:${path.replaceAll('\\', '/')}`;
  const size = object.startsWith('-')
    ? null
    : await gitUnasked(topFolder, ['cat-file', '-s', object]).then(Number, () => null);
  if (size === null) {
    const commit = await submoduleCommitAt(topFolder, ref, path).catch(() => null);
    return commit ? describeRepository(path, commit) : describeBlob(path, null);
  }
  const isWhole = pictureTypeOf(path, size) !== null;
  const bytes = await gitUnaskedBytes(topFolder, ['cat-file', 'blob', object], {
    ...(!isWhole && { atMost: BLOB_SNIFF_BYTES }),
  }).catch(() => Buffer.alloc(0));
  return describeBlob(path, size, bytes, isWhole);
}
