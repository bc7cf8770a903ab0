import type { TableSuggestion } from '@pelmor/sdk/ui';
import type { ReactNode } from 'react';
import { classes } from '../../../elements/classes';
import { menuClasses } from '../../../elements/menuClasses';
import type { SuggestionListProps } from './suggestionPlugin';
import { useSuggestionRows } from './useSuggestionRows';

interface VariableListProps extends SuggestionListProps {
  items: TableSuggestion[];
  /** Written before the chosen label. */
  prefix?: string;
  /** The row that is highlighted at first. */
  first?: number;
  /** The row that Tab chooses before an arrow key has chosen one, or -1. */
  tabRow?: number;
  /** In place of writing the label. */
  onChoose?(label: string): void;
}

export const matching = (items: TableSuggestion[], query: string): TableSuggestion[] =>
  items.filter(({ label }) => label.toLowerCase().includes(query.toLowerCase()));

/** A list of completions: the chosen one replaces what was typed. */
export function VariableList(props: VariableListProps): ReactNode {
  const { editor, range, query, items, prefix = '', first = 0, tabRow, onChoose, close, ref } = props;
  const choose = (index: number) => {
    const label = items[index]?.label ?? '';
    if (onChoose) onChoose(label);
    else editor.view.dispatch(editor.state.tr.insertText(prefix + label, range.from, range.to));
    close();
    return true;
  };
  const rowProperties = useSuggestionRows(ref, query, items.length, choose, Math.max(first, 0), tabRow);
  if (items.length === 0) return null;
  return (
    <div
      role="listbox"
      aria-label="Suggestions"
      className={classes(menuClasses.panel, 'max-h-80 max-w-lg', !onChoose && 'min-w-80')}
    >
      {items.map(({ label, description }, index) => (
        <div
          key={label}
          className={classes(menuClasses.row, 'gap-4 hover:bg-hover')}
          {...rowProperties(index)}
        >
          <span className="max-w-full shrink-0 truncate font-mono">{label}</span>
          {description && <span className="ml-auto truncate text-sm text-text-muted">{description}</span>}
        </div>
      ))}
    </div>
  );
}
