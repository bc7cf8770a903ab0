import type { ReactNode } from 'react';
import { IconButton } from '../../elements/Button';
import { classes } from '../../elements/classes';
import { Tip } from '../../elements/Tip';

interface ScmIconButtonProps {
  label: string;
  /** Where the tooltip says less than the label. */
  tip?: string;
  onClick: () => unknown;
  disabled?: boolean;
  tabIndex?: number;
  className?: string;
  children: ReactNode;
}

/** Its click doesn't reach the row around it. Disabled, it keeps the focus and its tooltip, which tells why. */
export function ScmIconButton({
  label,
  tip = label,
  onClick,
  disabled,
  className,
  ...properties
}: ScmIconButtonProps): ReactNode {
  return (
    <Tip label={tip} side="bottom" align="center">
      <IconButton
        label={label}
        aria-disabled={disabled}
        className={classes('size-5', className)}
        onClick={(event) => {
          event.stopPropagation();
          if (!disabled) onClick();
        }}
        {...properties}
      />
    </Tip>
  );
}
