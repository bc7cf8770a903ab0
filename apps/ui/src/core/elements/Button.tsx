import type { ComponentProps, ReactNode } from 'react';
import { classes } from './classes';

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
    <button
      type="button"
      className={classes(
        'inline-flex h-7 items-center justify-center gap-1.5 rounded px-3 text-ui whitespace-nowrap disabled:opacity-50',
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
    <button
      type="button"
      aria-label={label}
      aria-pressed={pressed}
      className={classes(
        'inline-flex size-6 shrink-0 items-center justify-center rounded text-text-muted hover:bg-hover hover:text-text disabled:opacity-50',
        pressed && 'bg-active text-text',
        className,
      )}
      {...properties}
    />
  );
}
