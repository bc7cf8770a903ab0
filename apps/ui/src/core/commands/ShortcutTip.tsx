/*
 * Adds the keys of a shortcut to the label of a `Tip`; without a shortcut the label goes in
 * unchanged.
 */
import type { ShortcutName } from '@pelmor/contract';
import type { ComponentProps, ReactNode } from 'react';
import { KeyCombo } from '../elements/KeyCombo';
import { Tip } from '../elements/Tip';
import { shortcutLabel } from './keyboardShortcuts';

/** A tooltip that names the control's keys. */
export function ShortcutTip({
  label,
  shortcut,
  ...tip
}: ComponentProps<typeof Tip> & { shortcut?: ShortcutName }): ReactNode {
  // Without a label the child stands alone, even if a shortcut was given.
  if (!label) return tip.children;
  const withKeys = shortcut && (
    <span className="flex items-center gap-2">
      {label} <KeyCombo keys={shortcutLabel(shortcut)} size="sm" />
    </span>
  );
  return <Tip label={withKeys ?? label} {...tip} />;
}
