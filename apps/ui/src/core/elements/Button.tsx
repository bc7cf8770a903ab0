import { type ComponentProps, type ReactNode, useState } from 'react';
import { classes } from './classes';

/** One that is disabled by its own click keeps the focus: the browser would drop it, and the keyboard be nowhere. */
function PlainButton({ disabled, onFocus, onBlur, onClick, ...properties }: ComponentProps<'button'>) {
  const [hasFocus, setHasFocus] = useState(false);
  return (
    <button
      type="button"
      aria-disabled={disabled || undefined}
      {...properties}
      disabled={disabled && !hasFocus}
      onFocus={(event) => {
        setHasFocus(true);
        onFocus?.(event);
      }}
      onBlur={(event) => {
        setHasFocus(false);
        onBlur?.(event);
      }}
      onClick={disabled ? (event) => event.preventDefault() : onClick}
    />
  );
}

/** Looks of the buttons in prompts, dialogs and screens. */
export const buttonLooks = {
  cancel: 'border border-border bg-transparent text-text hover:bg-hover',
  primary: 'bg-button-primary font-medium text-bg outline-offset-1 hover:bg-button-primary-hover',
  secondary: 'bg-button-secondary text-button-secondary-fg hover:opacity-85',
  danger: 'bg-button-danger font-medium text-bg outline-offset-1 hover:bg-button-danger-hover',
};

interface ButtonProps extends ComponentProps<'button'> {
  look?: keyof typeof buttonLooks;
}

export function Button({ look = 'cancel', className, ...properties }: ButtonProps): ReactNode {
  return (
    <PlainButton
      className={classes(
        'inline-flex h-7 items-center justify-center gap-1.5 rounded px-3 text-ui whitespace-nowrap aria-disabled:opacity-50',
        buttonLooks[look],
        className,
      )}
      {...properties}
    />
  );
}

interface IconButtonProps extends ComponentProps<'button'> {
  /** Read out, and the native tooltip unless a `Tip` is around the button. */
  label: string;
  pressed?: boolean;
}

/** A square button that shows only an icon. */
export function IconButton({ label, pressed, className, ...properties }: IconButtonProps): ReactNode {
  return (
    <PlainButton
      aria-label={label}
      aria-pressed={pressed}
      className={classes(
        'inline-flex size-6 shrink-0 items-center justify-center rounded text-text-muted hover:bg-hover hover:text-text aria-disabled:opacity-50',
        pressed && 'bg-active text-text',
        className,
      )}
      {...properties}
    />
  );
}
