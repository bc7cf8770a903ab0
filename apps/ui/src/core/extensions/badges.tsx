/*
 * Holds the small labels and the spinner that extension views share, with the class names for each
 * kind of label.
 */
import type { ExtensionRecord } from '@pelmor/contract';
import { LoaderCircle, Puzzle, ShieldCheck } from 'lucide-react';
import type { ReactNode } from 'react';

const chip =
  'inline-flex shrink-0 items-center gap-1 rounded-[3px] px-1.5 text-2xs leading-4 font-medium whitespace-nowrap';

/**
 * TypeBadge looks its classes up by the extension's type, so the keys core and community must stay
 * equal to those types.
 */
export const badgeClasses = {
  core: `${chip} bg-badge-core-bg text-badge-core-fg`,
  community: `${chip} bg-badge-community-bg text-badge-community-fg`,
  update: `${chip} bg-accent/15 text-accent`,
  warning: `${chip} bg-warning/15 text-warning`,
  error: `${chip} bg-error/15 text-error`,
  enabled: `${chip} bg-success/15 text-success`,
  disabled: `${chip} bg-active text-text-muted`,
};

export function TypeBadge({
  type,
  hasIcon,
}: {
  type: ExtensionRecord['type'];
  hasIcon?: boolean;
}): ReactNode {
  // Whatever isn't core gets the community icon and text.
  const Icon = type === 'core' ? ShieldCheck : Puzzle;
  return (
    <span className={badgeClasses[type]}>
      {hasIcon && <Icon size={11} />}
      {type === 'core' ? 'Core' : 'Community'}
    </span>
  );
}

export const Spinner = (): ReactNode => <LoaderCircle size={13} className="shrink-0 animate-spin" />;
