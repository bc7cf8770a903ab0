import type { ShortcutName } from '@pelmor/contract';
import type { LucideIcon } from 'lucide-react';

/** Where a key was pressed. Editors and terminals keep their own keys. */
export type FocusPlace = 'page' | 'editor' | 'terminal';

/** Something the user can have done: by key, from a menu or from the command palette. */
export interface Command {
  name: string;
  label: string;
  /** What the palette says about it; a command without one isn't listed there. */
  description?: string;
  icon?: LucideIcon;
  shortcut?: ShortcutName;
  /** Where its key works besides the page itself. */
  keyWorksIn?: Exclude<FocusPlace, 'page'>[];
  /** A selector for the elements that have another use for its key. */
  keyLeftTo?: string;
  /** Whether it can run now; always, when absent. */
  condition?: () => boolean;
  action: () => unknown;
}

export function focusPlace(target: EventTarget | null): FocusPlace {
  if (!(target instanceof Element)) return 'page';
  if (target.closest('.xterm')) return 'terminal';
  return target.closest('.cm-editor, .txt-editor') ? 'editor' : 'page';
}
