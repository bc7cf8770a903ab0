import { Slot } from 'radix-ui';
import type { ReactElement, ReactNode, SyntheticEvent } from 'react';
import { hideTip, showTipSoon, type TipContent } from './tipStore';

interface TipProps extends Partial<TipContent> {
  children: ReactElement;
  label: ReactNode;
}

/** A tooltip on one control. It costs nothing until it is wanted: `TipLayer` draws the one that shows. */
export function Tip({ children, label, side = 'top', align = 'start' }: TipProps): ReactNode {
  const show = ({ currentTarget }: SyntheticEvent<HTMLElement>) =>
    showTipSoon({ anchor: currentTarget, label, side, align });
  return (
    <Slot.Root
      onPointerEnter={show}
      onPointerLeave={hideTip}
      onPointerDown={hideTip}
      onFocus={(event) => event.currentTarget.matches(':focus-visible') && show(event)}
      onBlur={hideTip}
    >
      {children}
    </Slot.Root>
  );
}
