import { messageOf } from './appLogger';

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
