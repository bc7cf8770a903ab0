import { classes } from '../../../elements/classes';
import { menuClasses } from '../../../elements/menuClasses';

// What the two views of the link picker share.

export const pickerClasses = {
  box: classes(menuClasses.panel, 'flex max-w-[calc(100vw-16px)] flex-col overflow-hidden p-0'),
  header: 'flex h-8 shrink-0 items-center gap-2 border-b border-border pr-1 pl-3 font-medium',
  row: classes(menuClasses.row, 'hover:bg-hover'),
  selected: 'ring-1 ring-warning ring-inset',
  notice: 'flex items-center gap-2 px-2 py-1 text-text-muted',
  footer:
    'flex h-7 shrink-0 items-center justify-between border-t border-border px-3 text-xs text-text-muted',
};

export const isMultiSelectKey = ({ key, shiftKey, repeat }: KeyboardEvent): boolean =>
  key === 'Enter' && shiftKey && !repeat;

/** A selection without these items when it has them all, else with the missing ones at its end. */
export function toggled<Item>(selected: Item[], items: Item[]): Item[] {
  const missing = items.filter((item) => !selected.includes(item));
  return missing.length > 0 ? [...selected, ...missing] : selected.filter((item) => !items.includes(item));
}
