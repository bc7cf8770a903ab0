/*
 * A checkbox that switches a filter on, and a text field beside it with a list of suggestions. The
 * parent owns the text and the switch; this component keeps whether the list is open and which
 * entry is highlighted. Focus stays in the field throughout: the keys move the highlight, and the
 * mouse handlers stop a press from taking the focus, since losing it closes the list.
 */
import { ChevronDown } from 'lucide-react';
import { type KeyboardEvent, type ReactNode, useRef, useState } from 'react';
import { IconButton } from '../elements/Button';
import { classes } from '../elements/classes';
import { menuClasses } from '../elements/menuClasses';
import { Tip } from '../elements/Tip';

interface FilterToggleProps {
  tip: string;
  label: string;
  enabled: boolean;
  setEnabled(enabled: boolean): void;
}

/**
 * A checkbox answers to Space by itself, and Enter is added here. The label wraps the box, so a
 * click on the text switches it too.
 */
export function FilterToggle({ tip, label, enabled, setEnabled }: FilterToggleProps): ReactNode {
  return (
    <Tip label={tip}>
      <label className="flex h-6 w-fit min-w-14 shrink-0 items-center gap-1.5 text-sm text-text-muted">
        <input
          type="checkbox"
          className="accent-accent"
          checked={enabled}
          onChange={({ target }) => setEnabled(target.checked)}
          onKeyDown={({ key }) => key === 'Enter' && setEnabled(!enabled)}
        />
        {label}
      </label>
    </Tip>
  );
}

/**
 * FilterInput hands all of these on to FilterToggle, which reads just its own four.
 */
interface FilterInputProps extends FilterToggleProps {
  id: string;
  value: string;
  onChange(value: string): void;
  placeholder: string;
  /**
   * Entries serve as React keys, so they must be distinct.
   */
  suggestions: string[];
  showChevron?: boolean;
  openOnFocus?: boolean;
  /** Added to a picked entry; the list then stays open. */
  appendOnPick?: string;
}

/** A filter that can be switched off, with suggestions for its text. */
export function FilterInput(properties: FilterInputProps): ReactNode {
  const {
    id,
    label,
    enabled,
    value,
    onChange,
    placeholder,
    suggestions,
    showChevron,
    openOnFocus,
    appendOnPick,
  } = properties;
  const field = useRef<HTMLInputElement>(null);
  const [isOpen, setIsOpen] = useState(false);
  // Kept as text and not as an index, so the highlight stays on its entry when the suggestions
  // change around it.
  const [highlighted, setHighlighted] = useState<string>();
  // An entry that is no longer offered gives -1. Nothing is highlighted then, and ArrowDown starts
  // at the first entry.
  const place = suggestions.indexOf(highlighted ?? '');
  // An open list without suggestions isn't shown, and Escape and Enter then act as if it were
  // closed.
  const isShown = enabled && isOpen && suggestions.length > 0;

  const close = () => {
    setIsOpen(false);
    setHighlighted(undefined);
  };
  // With appendOnPick "/", picking "src" writes "src/" and leaves the list open for the
  // suggestions that follow from it. Without it the entry is written as it is and the list closes.
  const pick = (entry: string) => {
    onChange(entry + (appendOnPick ?? ''));
    if (!appendOnPick) close();
  };
  const press = (event: KeyboardEvent) => {
    // Returns before preventDefault, so Tab still moves the focus on.
    if (event.key === 'Tab') return close();
    if (event.key === 'ArrowDown') {
      setIsOpen(true);
      // Also opens a closed list, with the next entry highlighted. On the last entry place + 1
      // finds nothing and the highlight stays, whereas ArrowUp on the first clears it.
      setHighlighted(suggestions[place + 1] ?? highlighted);
    } else if (event.key === 'ArrowUp') setHighlighted(suggestions[place - 1]);
    else if (event.key === 'Escape' && isShown) close();
    else if (event.key === 'Enter' && isShown && highlighted && place >= 0) pick(highlighted);
    else return;
    // Just the keys used above get here. Stopping them matters for Escape: it closes the list, and
    // would otherwise go on to the search view and close that too. With no list shown it is let
    // through.
    event.preventDefault();
    event.stopPropagation();
  };

  return (
    <div className="flex items-center gap-1">
      <FilterToggle {...properties} />
      <div className="relative flex min-w-0 flex-1">
        <input
          ref={field}
          role="combobox"
          aria-label={`${label} filter`}
          aria-expanded={isShown}
          aria-controls={id}
          aria-activedescendant={isShown && place >= 0 ? `${id}-${place}` : undefined}
          disabled={!enabled}
          spellCheck={false}
          value={value}
          placeholder={placeholder}
          className={classes(
            'h-6 min-w-0 flex-1 rounded border border-border bg-bg px-1.5 text-sm disabled:opacity-50',
            showChevron && 'pr-6',
          )}
          onChange={({ target }) => {
            onChange(target.value);
            // Typing brings the list back after Escape or a pick has closed it.
            setIsOpen(true);
          }}
          onFocus={() => openOnFocus && setIsOpen(true)}
          onBlur={close}
          onKeyDown={press}
        />
        {showChevron && (
          <IconButton
            label={`${label} presets`}
            tabIndex={-1}
            disabled={!enabled}
            className="absolute right-0"
            onMouseDown={(event) => event.preventDefault()}
            onClick={() => {
              // Needed when the field wasn't focused: without focus there would be no blur to
              // close the list, and the arrow keys wouldn't reach it.
              field.current?.focus();
              setIsOpen(!isOpen);
            }}
          >
            <ChevronDown size={13} />
          </IconButton>
        )}
        {isShown && (
          <div
            id={id}
            role="listbox"
            className={classes(menuClasses.panel, 'absolute inset-x-0 top-7 min-w-0')}
          >
            {suggestions.map((entry, index) => (
              <button
                key={entry}
                id={`${id}-${index}`}
                type="button"
                role="option"
                tabIndex={-1}
                aria-selected={index === place}
                data-highlighted={index === place ? '' : undefined}
                className={classes(menuClasses.row, 'w-full hover:bg-hover')}
                onMouseDown={(event) => {
                  // The pick happens on the press, with the default prevented, because a blur
                  // would close the list before a click could arrive.
                  event.preventDefault();
                  pick(entry);
                }}
              >
                <span className="truncate">{entry}</span>
              </button>
            ))}
          </div>
        )}
      </div>
    </div>
  );
}
