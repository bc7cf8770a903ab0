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
}

export const matching = (items: TableSuggestion[], query: string): TableSuggestion[] =>
  items.filter(({ label }) => label.toLowerCase().includes(query.toLowerCase()));

/** A list of completions: the chosen one replaces what was typed. */
export function VariableList(props: VariableListProps): ReactNode {
  const { editor, range, query, items, prefix = '', close, ref } = props;
  const rowProperties = useSuggestionRows(ref, query, items.length, (index) => {
    editor.view.dispatch(editor.state.tr.insertText(prefix + items[index]?.label, range.from, range.to));
    close();
    return true;
  });
  if (items.length === 0) return null;
  return (
    <div
      role="listbox"
      aria-label="Suggestions"
      className={classes(menuClasses.panel, 'max-h-80 max-w-lg min-w-80')}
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
