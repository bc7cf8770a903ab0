import type { FocusEvent, ReactNode } from 'react';
import { Separator } from 'react-resizable-panels';
import { classes } from '../elements/classes';

interface PanelResizeHandleProps {
  /** What it resizes, read out where the keyboard reaches it. */
  label: string;
  /** "horizontal" lies between stacked panels. */
  orientation: 'horizontal' | 'vertical';
  /** At the edge of the window, where a shut panel can be dragged open, there is nothing to divide. */
  isAtEdge?: boolean;
}

/** A drag takes the focus, and what is typed after it would go nowhere. */
function returnFocusAfterDrag({ target, relatedTarget }: FocusEvent): void {
  if (target.matches(':focus-visible') || !(relatedTarget instanceof HTMLElement)) return;
  addEventListener('pointerup', () => relatedTarget.focus({ preventScroll: true }), { once: true });
}

/** The line between two panels. */
export function PanelResizeHandle({ label, orientation, isAtEdge }: PanelResizeHandleProps): ReactNode {
  return (
    <Separator
      aria-label={`Resize ${label}`}
      disableDoubleClick
      onFocusCapture={returnFocusAfterDrag}
      className={classes(
        'relative z-10 outline-none',
        isAtEdge ? 'bg-transparent' : 'bg-border',
        'after:absolute after:bg-accent after:opacity-0 after:transition-opacity after:delay-100',
        'hover:after:opacity-100 focus-visible:after:opacity-100 data-[separator=active]:after:opacity-100',
        orientation === 'vertical'
          ? 'w-px after:inset-y-0 after:-left-px after:w-[3px]'
          : 'h-px after:inset-x-0 after:-top-px after:h-[3px]',
      )}
    />
  );
}
