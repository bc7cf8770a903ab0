/*
 * Shows the letter of a file's git status in the colour of its kind, with the kind's name as
 * tooltip and accessible label.
 */
import type { ReactNode } from 'react';
import { classes } from '../../elements/classes';

export interface ChangeKind {
  label: string;
  color: string;
}

export const MODIFIED: ChangeKind = { label: 'Modified', color: 'text-vcs-modified' };

export const GIT_STATUS_LETTERS: Record<string, ChangeKind> = {
  M: MODIFIED,
  U: { label: 'Untracked', color: 'text-vcs-added' },
  A: { label: 'Added', color: 'text-vcs-added' },
  D: { label: 'Deleted', color: 'text-vcs-removed' },
  R: { label: 'Renamed', color: 'text-vcs-modified' },
  C: { label: 'Copied', color: 'text-vcs-added' },
  T: { label: 'Type changed', color: 'text-vcs-modified' },
};

export function GitStatusLetter({
  code,
  kind = GIT_STATUS_LETTERS[code],
}: {
  /**
   * Looked up in the table when no kind is given. A code that isn't there yields undefined, and
   * nothing is rendered.
   */
  code: string;
  /**
   * Replaces the table's label and colour; the letter shown is still the code.
   */
  kind?: ChangeKind;
}): ReactNode {
  return (
    kind && (
      <span
        role="img"
        aria-label={kind.label}
        title={kind.label}
        className={classes('w-4 shrink-0 text-center font-mono text-xs font-semibold', kind.color)}
      >
        {code}
      </span>
    )
  );
}
