import { access, lstat } from 'node:fs/promises';

export const pathExists = (path: string): Promise<boolean> =>
  access(path).then(
    () => true,
    () => false,
  );

/** Whether a name is taken, if only by a link that leads nowhere. */
export const isNameTaken = (path: string): Promise<boolean> =>
  lstat(path).then(
    () => true,
    () => false,
  );
