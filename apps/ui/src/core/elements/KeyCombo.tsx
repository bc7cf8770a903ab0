/*
 * Splits a combination into its keys and draws a `kbd` for each, in order, with the name that
 * `keyName` gives it on this platform.
 */
import type { ReactNode } from 'react';
import { isMac } from '../helpers/isMac';
import { classes } from './classes';
import { keyName, splitKeyCombo } from './splitKeyCombo';

/**
 * The least width equals the height, so a single sign gets a square key and a longer name widens
 * it.
 */
const SIZES = {
  sm: 'h-4 min-w-4 px-1 text-2xs',
  md: 'h-[18px] min-w-[18px] px-1 text-xs',
  lg: 'h-6 min-w-6 px-1.5 text-ui',
};

interface KeyComboProps {
  /** "⌘⇧P", or names joined by "+". */
  keys: string;
  size?: keyof typeof SIZES;
  className?: string;
}

/** A key combination as a row of keys. */
export function KeyCombo({ keys, size = 'md', className }: KeyComboProps): ReactNode {
  // Each part is also its React key, so the parts of one combination have to differ.
  return (
    <span className={classes('inline-flex items-center gap-0.5', className)}>
      {splitKeyCombo(keys).map((key) => (
        <kbd
          key={key}
          className={classes(
            'inline-flex items-center justify-center rounded-sm border border-border bg-surface font-sans text-text-muted',
            SIZES[size],
          )}
        >
          {keyName(key, isMac)}
        </kbd>
      ))}
    </span>
  );
}
