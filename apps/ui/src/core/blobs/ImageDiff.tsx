/*
 * Shows two versions of a picture under a line that sums up the change. Split mode sets the panes
 * side by side; unified mode stacks them in one area that scrolls and can take the focus. An added
 * or deleted picture has a single pane, unless the caller passes notes.
 */
import type { ReactNode } from 'react';
import { classes } from '../elements/classes';
import { type BlobPair, changeKindOf } from './classifyBlobs';
import { ImagePane } from './ImagePane';
import { ChangeWord, SizeChange } from './SizeChange';

interface ImageDiffProps extends BlobPair {
  baseLabel: string;
  compareLabel: string;
  mode: 'split' | 'unified';
  renamedFrom?: string;
  title?: string;
  /** With them, a version that doesn't exist has its pane too. */
  notes?: [string, string];
}

export function ImageDiff(properties: ImageDiffProps): ReactNode {
  // What is left after the named properties is the pair of blobs, which the helpers and the
  // summary take as one.
  const { baseLabel, compareLabel, mode, renamedFrom, title, notes, ...pair } = properties;
  const kind = changeKindOf(pair);
  // The note stands in brackets in the pane's header. An added picture is marked "added" in its
  // only pane; a changed one gets "base" and "compare". Notes from the caller replace both words
  // and also make both panes appear, so that a missing version says so.
  const [baseNote, compareNote] = notes ?? [
    kind === 'deleted' ? kind : 'base',
    kind === 'added' ? kind : 'compare',
  ];
  return (
    <div className="flex h-full flex-col">
      <p className="shrink-0 border-b border-border px-3 py-1.5 text-sm text-text-muted">
        {title ?? (
          <>
            Image <ChangeWord {...pair} isRenamed={Boolean(renamedFrom)} />
            {renamedFrom && ` from ${renamedFrom}`} · <SizeChange {...pair} />
          </>
        )}
      </p>
      <section
        aria-label="Versions"
        // The arrow keys scroll it.
        tabIndex={mode === 'unified' ? 0 : undefined}
        className={classes(
          'min-h-0 flex-1 divide-border -outline-offset-1',
          mode === 'split' ? 'flex divide-x *:flex-1' : 'divide-y overflow-auto',
        )}
      >
        {(notes || kind !== 'added') && (
          <ImagePane blob={pair.base} label={baseLabel} note={baseNote} tone="removed" />
        )}
        {(notes || kind !== 'deleted') && (
          <ImagePane blob={pair.compare} label={compareLabel} note={compareNote} tone="added" />
        )}
      </section>
    </div>
  );
}
