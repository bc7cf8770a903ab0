/*
 * Lists releases in a dialog, with the first one's version and date in the header and its entries
 * below. The older ones stay behind a button and then follow under dividers with their own badge
 * and date. The list holds what is unfolded, so a dialog that is mounted again starts with
 * everything folded.
 */
import { Sparkles } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { Button } from '../elements/Button';
import { classes } from '../elements/classes';
import { Dialog, DialogContent, DialogTitle } from '../elements/Dialog';
import { VersionBadge } from './VersionBadge';
import type { Highlight, WhatsNewRelease } from './whatsNewReleases';

/** Characters. */
const LONGEST_SHOWN_WHOLE = 110;

interface WhatsNewEntryProps {
  entry: Highlight;
  /**
   * Position within its release. It staggers the fade-in by 60 ms an entry, so the third one
   * starts after 120 ms.
   */
  index: number;
  expanded: boolean;
  onToggle: () => void;
}

/**
 * Holds no state of its own: the list decides whether it is expanded. The button's `after` layer
 * is positioned against the `li`, which therefore has to stay `relative` for a click anywhere on
 * the row to toggle it.
 */
function WhatsNewEntry({
  entry: { title, description },
  index,
  expanded,
  onToggle,
}: WhatsNewEntryProps): ReactNode {
  // Counts characters, not rendered lines: a text of 110 is shown whole however it wraps, and one
  // of 111 is cut to two lines with a button.
  const isCollapsible = description.length > LONGEST_SHOWN_WHOLE;
  return (
    <li
      className={classes(
        'relative animate-fade-in rounded p-2 [animation-fill-mode:backwards]',
        isCollapsible && 'hover:bg-hover',
      )}
      style={{ animationDelay: `${index * 60}ms` }}
    >
      <h3 className="font-medium">{title}</h3>
      <p
        className={classes(
          'mt-0.5 overflow-hidden text-sm/[1.35] text-text-muted transition-[height] duration-220 [interpolate-size:allow-keywords]',
          isCollapsible && !expanded ? 'line-clamp-2 h-[2lh]' : 'h-auto',
        )}
      >
        {description}
      </p>
      {isCollapsible && (
        // It reaches over the whole row.
        <button
          type="button"
          aria-expanded={expanded}
          onClick={onToggle}
          className="mt-1 text-sm text-accent outline-offset-2 after:absolute after:inset-0"
        >
          {expanded ? 'Show less' : 'Show more'}
        </button>
      )}
    </li>
  );
}

/**
 * Keys sections by version and entries by title, so versions must be unique in the list and titles
 * within a release.
 */
function WhatsNewReleaseList({ releases }: { releases: WhatsNewRelease[] }): ReactNode {
  const [showsAll, setShowsAll] = useState(false);
  // The one open entry across all releases; opening another folds it. Entries are compared by
  // identity, so the caller has to pass the same objects on every render.
  const [expanded, setExpanded] = useState<Highlight | null>(null);
  return (
    <div className="overflow-y-auto p-3">
      {(showsAll ? releases : releases.slice(0, 1)).map(({ version, date, whatsnew }, position) => (
        <section key={version} className="border-border not-first:mt-2 not-first:border-t">
          {position > 0 && (
            <div className="flex items-center gap-2 px-2 pt-3 pb-1 text-sm text-text-muted">
              <VersionBadge version={version} />
              <hr className="flex-1 border-border" />
              {date}
            </div>
          )}
          <ul>
            {whatsnew.map((entry, index) => (
              <WhatsNewEntry
                key={entry.title}
                entry={entry}
                index={index}
                expanded={entry === expanded}
                onToggle={() => setExpanded(entry === expanded ? null : entry)}
              />
            ))}
          </ul>
        </section>
      ))}
      {!showsAll && releases.length > 1 && (
        <Button className="mt-2 w-full" onClick={() => setShowsAll(true)}>
          Show older releases ({releases.length - 1})
        </Button>
      )}
    </div>
  );
}

/**
 * It is open for as long as it is mounted, so the caller closes it by no longer rendering it.
 * Escape's event is stopped from travelling on, which keeps one key press from also acting on
 * something outside the dialog.
 */
export function WhatsNewModal({
  releases,
  onClose,
}: {
  /**
   * Newest first, since the first goes into the header and the others count as older.
   */
  releases: WhatsNewRelease[];
  onClose: () => void;
}): ReactNode {
  // Undefined for an empty list; the header then has no badge or date.
  const [newest] = releases;
  return (
    <Dialog open onOpenChange={onClose}>
      <DialogContent
        aria-describedby={undefined}
        className="flex max-h-[88vh] max-w-[500px] flex-col gap-0 overflow-hidden p-0"
        overlayClassName="backdrop-blur-xs"
        onEscapeKeyDown={(event) => event.stopPropagation()}
      >
        <div className="flex h-12 shrink-0 items-center gap-2 border-b border-border px-5">
          <Sparkles size={16} className="text-accent" />
          <DialogTitle>What's New</DialogTitle>
          {newest && <VersionBadge version={newest.version} />}
          <span className="text-sm text-text-muted">{newest?.date}</span>
        </div>
        <WhatsNewReleaseList releases={releases} />
      </DialogContent>
    </Dialog>
  );
}
