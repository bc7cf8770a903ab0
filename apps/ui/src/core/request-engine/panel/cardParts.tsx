/*
 * Draws the parts that the panel's cards share: the frame with its header, buttons with tooltips,
 * and the tooltips for a URL and an age. The frame keeps no fold state; a click on its header
 * calls the toggle it was given, and the card changes when its owner renders it with another
 * isOpen.
 */
import { ChevronDown, ChevronRight, type LucideIcon } from 'lucide-react';
import type { MouseEvent, ReactNode } from 'react';
import { shortcutLabel } from '../../commands/keyboardShortcuts';
import { IconButton } from '../../elements/Button';
import { classes } from '../../elements/classes';
import { Tip } from '../../elements/Tip';
import { formatAgo, formatLocalDateTime, useNowTick } from './times';

export const FIND_LABEL = `Find (${shortcutLabel('Find')})`;

export interface Fold {
  isOpen: boolean;
  toggle(): void;
}

interface CardFrameProps {
  band?: string;
  /** Without it the card is always open, and fills its place. */
  fold?: Fold;
  summary: ReactNode;
  /**
   * They stand beside the fold button, not inside it, so a click on one doesn't toggle the card.
   */
  actions?: ReactNode;
  /**
   * Not rendered while the card is collapsed, so component state inside them is lost at each fold.
   */
  children: ReactNode;
}

export function CardFrame({ band, fold, summary, actions, children }: CardFrameProps): ReactNode {
  const summaryClasses =
    '@container flex h-full min-w-0 flex-1 items-center gap-2 overflow-hidden pl-2.5 text-left whitespace-nowrap';
  return (
    <article
      className={classes('flex flex-col', !fold && 'h-full', band && 'border-l-[3px]')}
      style={{ borderLeftColor: band }}
    >
      <header
        className={classes(
          '@container flex h-9 shrink-0 items-center border-b border-border bg-panel pr-1.5',
          fold && 'hover:bg-hover',
        )}
      >
        {fold ? (
          <button type="button" aria-expanded={fold.isOpen} onClick={fold.toggle} className={summaryClasses}>
            {fold.isOpen ? <ChevronDown {...chevron} /> : <ChevronRight {...chevron} />}
            {summary}
          </button>
        ) : (
          <div className={summaryClasses}>{summary}</div>
        )}
        {actions}
      </header>
      {fold?.isOpen !== false && children}
    </article>
  );
}

/**
 * CardFrame can name it above this line, because it reads it only when it renders, after the
 * module has loaded.
 */
const chevron = { size: 14, className: 'shrink-0 text-text-muted' };

interface CardButtonProps {
  label: string;
  tip?: string;
  icon: LucideIcon;
  disabled?: boolean;
  onClick(event: MouseEvent): void;
}

/**
 * The label goes to the button and, unless a tip is given, to the tooltip too.
 */
export const CardButton = ({ label, tip = label, icon: Icon, ...button }: CardButtonProps): ReactNode => (
  <Tip label={tip} side="bottom" align="end">
    <IconButton label={label} {...button}>
      <Icon size={13} />
    </IconButton>
  </Tip>
);

export function UrlTooltip({ url, children }: { url?: string; children: ReactNode }): ReactNode {
  const row = <span className="flex min-w-0 items-center gap-2 overflow-hidden">{children}</span>;
  if (!url) return row;
  return (
    <Tip side="bottom" label={<span className="font-mono break-all">{url}</span>}>
      {row}
    </Tip>
  );
}

export function Age({ timestamp }: { timestamp?: number }): ReactNode {
  // Draws the age again every 10 seconds. It comes before the return below, since React needs the
  // same hooks in each render.
  useNowTick();
  if (timestamp === undefined) return null;
  return (
    <Tip side="bottom" align="end" label={<LocalTime timestamp={timestamp} />}>
      <span className="shrink-0 px-1.5 text-xs whitespace-nowrap text-text-muted @max-[340px]:hidden">
        {formatAgo(timestamp)}
      </span>
    </Tip>
  );
}

/** Formatted only when the tooltip shows: the first use of the locale takes longer than drawing the response. */
const LocalTime = ({ timestamp }: { timestamp: number }) => formatLocalDateTime(timestamp);
