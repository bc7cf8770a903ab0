import { messageOf } from '@pelmor/contract';

const REASONS: Record<string, string> = {
  EACCES: 'You may not change it.',
  EPERM: 'You may not change it.',
  EROFS: 'The disk is read-only.',
  ENOSPC: 'The disk is full.',
  EDQUOT: 'Your share of the disk is used up.',
  ENAMETOOLONG: 'The name is too long.',
  ENOENT: 'It does not exist any more.',
  EEXIST: 'A file is where a folder should be.',
  ENOTDIR: 'A file is where a folder should be.',
};

/** Why a file couldn't be changed, in words for those who want it changed. */
export const reasonOf = (failure: unknown): string =>
  REASONS[(failure as NodeJS.ErrnoException).code ?? ''] ?? messageOf(failure);

/** Puts the reason into words and leaves the code, which callers read. */
export function rethrowForWriter(path: string, failure: NodeJS.ErrnoException): never {
  const reason = failure.code === 'ENOENT' ? 'Its folder does not exist any more.' : reasonOf(failure);
  if (reason !== failure.message) failure.message = `${path} could not be written. ${reason}`;
  throw failure;
}
