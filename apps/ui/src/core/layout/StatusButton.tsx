import type { ShortcutName } from '@pelmor/contract';
import type { ComponentProps, ReactNode } from 'react';
import { ShortcutTip } from '../commands/ShortcutTip';
import { classes } from '../elements/classes';

interface StatusButtonProps extends ComponentProps<'button'> {
  tip: ReactNode;
  shortcut?: ShortcutName;
  icon?: ReactNode;
  /** Beside the icon, where the window is wide enough. */
  label?: string;
  /** Takes no click; unlike a disabled button, it keeps the focus. */
  isBusy?: boolean;
}

/** An entry of the status bar. */
export function StatusButton(properties: StatusButtonProps): ReactNode {
  const { tip, shortcut, icon, label, isBusy, className, children, onClick, ...button } = properties;
  return (
    <ShortcutTip label={tip} shortcut={shortcut}>
      <button
        type="button"
        aria-label={label ?? (typeof tip === 'string' && !children ? tip : undefined)}
        className={classes(
          'flex h-full shrink-0 items-center gap-1 px-1.5 whitespace-nowrap hover:bg-hover hover:text-text aria-disabled:cursor-wait aria-disabled:opacity-60 aria-pressed:text-accent',
          className,
        )}
        aria-disabled={isBusy}
        onClick={isBusy ? undefined : onClick}
        {...button}
      >
        {icon}
        {label && <span className="max-sm:hidden">{label}</span>}
        {children}
      </button>
    </ShortcutTip>
  );
}
