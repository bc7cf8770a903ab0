/*
 * Draws the card in the window's lower right corner that teases an announcement with the first
 * entry of its first release. Nearly the whole card is one button that expands it. The dismiss
 * button lies over that one as a sibling, because HTML allows no button inside another.
 */
import { ArrowRight, Sparkles, X } from 'lucide-react';
import type { ReactNode } from 'react';
import { IconButton } from '../elements/Button';
import { VersionBadge } from './VersionBadge';
import type { WhatsNewRelease } from './whatsNewReleases';

interface WhatsNewSpotlightProps {
  /**
   * Newest first. Only the first release is drawn, though several may have been announced.
   */
  announcement: WhatsNewRelease[];
  onExpand: () => void;
  onDismiss: () => void;
}

/**
 * The card starts to fade in after 400 ms, through a CSS transition and without a timer.
 */
export function WhatsNewSpotlight({
  announcement: [release],
  onExpand,
  onDismiss,
}: WhatsNewSpotlightProps): ReactNode {
  // An empty announcement draws nothing.
  if (!release) return null;
  // May be undefined. Without an entry or its title the teaser line is left out, and the heading
  // and the link text remain.
  const [entry] = release.whatsnew;
  return (
    <aside
      aria-label="What's new"
      className="fixed right-4 bottom-10 z-30 w-80 rounded-md border border-border bg-modal-bg shadow-xl shadow-ui-shadow transition-[opacity,translate] delay-400 duration-300 starting:translate-y-4 starting:opacity-0"
    >
      <button
        type="button"
        onClick={onExpand}
        className="flex w-full flex-col gap-2 rounded-md p-3.5 text-left hover:bg-hover"
      >
        <span className="flex items-center gap-2 font-semibold">
          <Sparkles size={15} className="animate-pulse text-accent drop-shadow-[0_0_4px_var(--accent)]" />
          What's new <VersionBadge version={release.version} />
        </span>
        {entry?.title && (
          <span className="line-clamp-2 text-sm text-text-muted">
            {entry.icon} <span className="text-text">{entry.title}</span> — {entry.description}
          </span>
        )}
        <span className="flex items-center gap-1 text-sm font-medium text-accent">
          See what changed <ArrowRight size={13} />
        </span>
      </button>
      <IconButton label="Dismiss" className="absolute top-2.5 right-2.5" onClick={onDismiss}>
        <X size={14} />
      </IconButton>
    </aside>
  );
}
