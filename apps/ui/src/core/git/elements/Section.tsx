/*
 * Provides the parts of a collapsible section: a header with a chevron and actions, and a region
 * that animates its height. The parent owns the open state and passes it to both.
 */
import { ChevronRight } from 'lucide-react';
import type { ReactNode } from 'react';
import { classes } from '../../elements/classes';
import { useLingering } from './useLingering';

export const DisclosureChevron = ({ open }: { open: boolean }): ReactNode => (
  <ChevronRight
    aria-hidden
    size={14}
    className={classes('shrink-0 transition-transform', open && 'rotate-90')}
  />
);

export function CollapsibleRegion({ open, children }: { open: boolean; children: ReactNode }): ReactNode {
  // Must last at least as long as the duration-200 of the transition below, or the children would
  // vanish before the region has closed. Once closed, they are unmounted and lose their state.
  const isMounted = useLingering(open, 200);
  return (
    <div
      inert={!open}
      className={classes(
        'grid transition-[grid-template-rows,opacity] duration-200',
        open ? 'grid-rows-[1fr]' : 'grid-rows-[0fr] opacity-0',
      )}
    >
      <div className="min-h-0 min-w-0 overflow-hidden">{isMounted && children}</div>
    </div>
  );
}

interface SectionHeaderProps {
  open: boolean;
  onToggle: () => void;
  actions?: ReactNode;
  /** The actions go below the title where there is no room beside it. */
  wraps?: boolean;
  children: ReactNode;
}

/**
 * The actions stand beside the toggle button, not inside it, so a click on them doesn't toggle the
 * section.
 */
export function SectionHeader({ open, onToggle, actions, wraps, children }: SectionHeaderProps): ReactNode {
  return (
    <div
      className={classes(
        'flex shrink-0 items-center justify-end pr-2 text-text-muted hover:bg-hover',
        wraps && 'flex-wrap',
      )}
    >
      <button
        type="button"
        aria-expanded={open}
        className="flex h-6 min-w-0 flex-auto items-center gap-1 pl-1.5 text-sm font-semibold whitespace-nowrap"
        onClick={onToggle}
      >
        <DisclosureChevron open={open} />
        {children}
      </button>
      {actions}
    </div>
  );
}
