/*
 * Draws the tinted line above a pane, with a label that is cut off when space is short and a note
 * that keeps its width. The full label stays readable in the title.
 */
import type { ReactNode } from 'react';
import { classes } from '../elements/classes';

/**
 * The keys are also the type of tone, so a new tint is at once a valid tone.
 */
const TINTS = { removed: 'bg-vcs-removed/12', added: 'bg-vcs-added/12', neutral: 'bg-panel' };

export interface PaneHeaderProps {
  label: string;
  note: string;
  tone: keyof typeof TINTS;
}

/** Names the version of a file that stands below it. */
export const PaneHeader = ({ label, note, tone }: PaneHeaderProps): ReactNode => (
  <p
    title={label}
    className={classes(
      'flex h-7 min-w-0 shrink-0 items-center gap-1.5 border-b border-border px-3 text-sm',
      TINTS[tone],
    )}
  >
    <span className="truncate font-semibold">{label}</span>{' '}
    <span className="shrink-0 text-xs text-text-muted">({note})</span>
  </p>
);
