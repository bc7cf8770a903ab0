import type { ReactNode } from 'react';
import { parentFolder } from '../../helpers/paths';

/** Beside a file's name, where it has room for more than its first letters. */
export const FolderName = ({ path }: { path: string }): ReactNode => (
  <span className="whole-parts w-0 grow text-xs text-text-muted before:h-lh before:content-['']">
    <span className="max-w-max min-w-0 grow basis-[4em] truncate">{parentFolder(path)}</span>
  </span>
);
