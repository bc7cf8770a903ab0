import type { ShortcutName } from '@pelmor/contract';
import type { ComponentProps, ReactNode } from 'react';
import { ShortcutTip } from '../commands/ShortcutTip';
import { classes } from '../elements/classes';

interface TitleBarButtonProps extends ComponentProps<'button'> {
  tip: string;
  shortcut: ShortcutName;
  icon: ReactNode;
  /** Nothing is chosen. */
  isDimmed: boolean;
}

/** Names what is chosen in a picker, and opens it. */
export function TitleBarButton(properties: TitleBarButtonProps): ReactNode {
  const { tip, shortcut, icon, isDimmed, className, children, ...button } = properties;
  return (
    <ShortcutTip label={tip} shortcut={shortcut} side="bottom">
      <button
        type="button"
        aria-haspopup="dialog"
        className={classes(
          'no-drag flex h-6 max-w-80 min-w-6.5 items-center gap-1.5 rounded px-1.5 hover:bg-hover',
          className,
        )}
        {...button}
      >
        <span className="text-text-muted">{icon}</span>
        <span className={classes('truncate', isDimmed && 'text-text-muted')}>{children}</span>
      </button>
    </ShortcutTip>
  );
}
