import type { ComponentProps, ReactNode } from 'react';
import { classes } from '../../../elements/classes';

/** A quiet button in a block's header. The editor keeps its cursor. */
export function BlockAction({ className, ...properties }: ComponentProps<'button'>): ReactNode {
  return (
    <button
      type="button"
      className={classes(
        'inline-flex h-5 items-center gap-1 rounded px-1.5 hover:bg-hover hover:text-text disabled:opacity-50',
        className,
      )}
      onMouseDown={(event) => event.preventDefault()}
      {...properties}
    />
  );
}
