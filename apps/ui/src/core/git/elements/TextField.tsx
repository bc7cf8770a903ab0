/*
 * A styled text input that hands its text, not the event, to onChange. Other properties are spread
 * last, so a caller can override the defaults, such as the label taken from the placeholder.
 */
import type { ComponentProps, ReactNode } from 'react';
import { classes } from '../../elements/classes';

export const fieldClasses =
  'w-full min-w-0 rounded border border-border bg-bg px-2 text-text placeholder:text-text-muted disabled:opacity-50';

interface TextFieldProps extends Omit<ComponentProps<'input'>, 'onChange'> {
  onChange: (text: string) => void;
}

export const TextField = ({ onChange, className, ...properties }: TextFieldProps): ReactNode => (
  <input
    aria-label={properties.placeholder}
    autoComplete="off"
    spellCheck={false}
    className={classes(fieldClasses, 'h-7', className)}
    onChange={({ target }) => onChange(target.value)}
    {...properties}
  />
);
