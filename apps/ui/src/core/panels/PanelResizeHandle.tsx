import type { ReactNode } from 'react';
import { Separator } from 'react-resizable-panels';
import { classes } from '../elements/classes';

/** The line between two panels; "horizontal" lies between stacked ones. */
export function PanelResizeHandle({ orientation }: { orientation: 'horizontal' | 'vertical' }): ReactNode {
  return (
    <Separator
      disableDoubleClick
      className={classes(
        'relative z-10 bg-border outline-none',
        'after:absolute after:bg-accent after:opacity-0 after:transition-opacity after:delay-100',
        'hover:after:opacity-100 focus-visible:after:opacity-100 data-[separator=active]:after:opacity-100',
        orientation === 'vertical'
          ? 'w-px after:inset-y-0 after:-left-px after:w-[3px]'
          : 'h-px after:inset-x-0 after:-top-px after:h-[3px]',
      )}
    />
  );
}
