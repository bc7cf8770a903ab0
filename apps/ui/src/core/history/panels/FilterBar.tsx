/*
 * Draws the search field of a history list and, when periods are shown, a row of period buttons
 * with two date inputs for a custom range. It holds no filter state itself: the controls display
 * what `filter` contains and report an edit through `onChange` as just the changed property. The
 * owner has to merge that into the full filter and pass it back, or the controls stay as they
 * were.
 */
import type { ReactNode } from 'react';
import { useRef } from 'react';
import { IconButton } from '../../elements/Button';
import { classes } from '../../elements/classes';
import { fieldClasses } from '../../elements/fieldClasses';
import type { Filter } from './useEntryFilter';

interface FilterBarProps {
  filter: Filter;
  onChange: (changed: Partial<Filter>) => void;
  wholeDays: boolean;
  showsPeriods: boolean;
  /** Beside the search field. */
  children?: ReactNode;
}

export function FilterBar({
  filter,
  onChange,
  wholeDays,
  showsPeriods,
  children,
}: FilterBarProps): ReactNode {
  const field = useRef<HTMLInputElement>(null);
  // `as const` keeps the first items as literals, so `onChange({ period })` fits the union in
  // `Filter`. The labels follow `wholeDays`, the values don't.
  const periods = [
    ['all', 'All'],
    ['today', 'Today'],
    ['yesterday', 'Yesterday'],
    ['week', wholeDays ? 'Week' : 'This week'],
    ['custom', 'Custom'],
  ] as const;
  // Passes on the input's own text, such as 2024-05-01 for a date or 2024-05-01T13:30 with a time.
  // Turning it into a moment is left to the filter code.
  const dateField = (name: 'start' | 'end', label: string) => (
    <input
      type={wholeDays ? 'date' : 'datetime-local'}
      aria-label={label}
      value={filter[name]}
      onChange={({ target }) => onChange({ [name]: target.value })}
      className={classes(fieldClasses, 'grow px-1 text-xs')}
    />
  );
  // Shared by Escape and the ✕ button. The button disappears once the search is empty, so without
  // the focus call a click on it would leave the keyboard focus nowhere.
  const clear = () => {
    onChange({ search: '' });
    field.current?.focus();
  };

  return (
    <div className="flex shrink-0 flex-col gap-1.5 border-b border-border p-2">
      <div className="flex items-center gap-1">
        <div className="relative min-w-0 flex-1">
          <input
            ref={field}
            aria-label="Search history"
            placeholder="Search URL,&nbsp;method,&nbsp;file…"
            spellCheck={false}
            value={filter.search}
            onChange={({ target }) => onChange({ search: target.value })}
            onKeyDown={({ key }) => key === 'Escape' && clear()}
            className={classes(fieldClasses, 'w-full pr-7')}
          />
          {filter.search && (
            <IconButton label="Clear search" className="absolute top-0.5 right-0.5 text-xs" onClick={clear}>
              ✕
            </IconButton>
          )}
        </div>
        {children}
      </div>
      {showsPeriods && (
        <div className="flex flex-wrap gap-0.5">
          {periods.map(([period, label]) => (
            <button
              key={period}
              type="button"
              aria-pressed={filter.period === period}
              onClick={() => onChange({ period })}
              className="h-5 rounded px-1 text-xs text-text-muted hover:bg-hover hover:text-text aria-pressed:bg-active aria-pressed:text-accent"
            >
              {label}
            </button>
          ))}
        </div>
      )}
      {showsPeriods && filter.period === 'custom' && (
        <div className="flex flex-wrap items-center gap-1 text-text-muted">
          {dateField('start', 'From')}
          {wholeDays ? '—' : '→'}
          {dateField('end', 'Until')}
        </div>
      )}
    </div>
  );
}
