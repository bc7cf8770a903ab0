import { Tooltip } from 'radix-ui';
import type { ReactElement, ReactNode } from 'react';

interface TipProps {
  children: ReactElement;
  label: ReactNode;
  side?: 'top' | 'right' | 'bottom' | 'left';
  align?: 'start' | 'center' | 'end';
}

/** A tooltip on one control. */
export function Tip({ children, label, side = 'top', align = 'start' }: TipProps): ReactNode {
  return (
    <Tooltip.Root disableHoverableContent>
      <Tooltip.Trigger asChild>{children}</Tooltip.Trigger>
      <Tooltip.Portal>
        <Tooltip.Content
          side={side}
          align={align}
          sideOffset={4}
          alignOffset={4}
          collisionPadding={6}
          className="z-50 max-w-80 rounded border border-border bg-overlay px-2 py-1 text-xs text-text shadow-md shadow-ui-shadow"
        >
          {label}
        </Tooltip.Content>
      </Tooltip.Portal>
    </Tooltip.Root>
  );
}
