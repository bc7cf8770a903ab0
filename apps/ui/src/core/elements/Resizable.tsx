/*
 * Dresses the panels of `react-resizable-panels` in the app's styles. A group holds panels with a
 * handle between each two; the library does the resizing, and other properties pass straight
 * through to it.
 */
import { GripVertical } from 'lucide-react';
import type { ComponentProps, ReactNode } from 'react';
import { Group, Panel, Separator } from 'react-resizable-panels';
import { classes } from './classes';

// Panels inside a screen. Those of the window itself are `SplitPanel`s, which remember their sizes.

export function ResizablePanelGroup({ className, ...properties }: ComponentProps<typeof Group>): ReactNode {
  return <Group className={classes('size-full', className)} {...properties} />;
}

export const ResizablePanel = Panel;

interface ResizableHandleProps extends ComponentProps<typeof Separator> {
  /**
   * Adds a visible grip; without it the handle is a bare line that still drags.
   */
  withHandle?: boolean;
}

export function ResizableHandle({ withHandle, className, ...properties }: ResizableHandleProps): ReactNode {
  // The orientation is the line's own, not the group's: a vertical line parts panels that stand
  // side by side. The line is one pixel thick, and the `after` layer lays a wider strip over it
  // that is easier to hit. The grip's dots are drawn for a vertical line, so a horizontal one
  // turns them by 90 degrees.
  return (
    <Separator
      className={classes(
        'relative flex items-center justify-center bg-transparent outline-none hover:bg-border',
        'focus-visible:ring-1 focus-visible:ring-accent data-[separator=active]:bg-border',
        'aria-[orientation=horizontal]:h-px aria-[orientation=vertical]:w-px',
        'after:absolute aria-[orientation=horizontal]:after:h-1 aria-[orientation=horizontal]:after:w-full',
        'aria-[orientation=vertical]:after:h-full aria-[orientation=vertical]:after:w-1',
        'aria-[orientation=horizontal]:[&>span]:rotate-90',
        className,
      )}
      {...properties}
    >
      {withHandle && (
        <span className="z-10 flex h-4 w-3 items-center justify-center rounded-sm border border-border bg-surface">
          <GripVertical size={10} />
        </span>
      )}
    </Separator>
  );
}
