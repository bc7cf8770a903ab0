import { shorten } from '@pelmor/engine';
import { Command, useCommandState } from 'cmdk';
import { Check } from 'lucide-react';
import {
  Children,
  type KeyboardEvent,
  type ReactNode,
  type RefObject,
  type UIEvent,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { classes } from './classes';
import { KeyCombo } from './KeyCombo';
import { Overlay, type OverlayProps, overlayFieldClasses } from './Overlay';

interface PickerProps extends OverlayProps {
  /** Names the field; the title, when absent. */
  label?: string;
  placeholder: string;
  text: string;
  onText: (text: string) => void;
  besideField?: ReactNode;
  belowField?: ReactNode;
  /** The value of the row that is highlighted at first. */
  startsAt?: string;
  /** For an owner that keeps the highlight itself. */
  highlight?: { value: string; onValueChange: (value: string) => void };
  /** Takes the place of choosing the highlighted row. */
  onEnter?: () => void;
  /** Above the rows, since a list box holds nothing but its options. */
  problems?: ReactNode;
  empty: ReactNode;
  /** The rows that pass the search, in their order. */
  children: ReactNode;
}

/** Thousands of branches would take seconds. More come before the scrolling or the highlight reaches the end. */
const ROWS_AT_ONCE = 20;
const NEAR_END = 400;

/** The list would take them from the text. */
function keepCursorKeys(event: KeyboardEvent): void {
  if (event.key === 'Home' || event.key === 'End') event.stopPropagation();
}

/** While the user types, cmdk names the row that was highlighted before, or none, and a screen reader reads that. */
function HighlightedRow({ list }: { list: RefObject<HTMLElement | null> }): ReactNode {
  useCommandState(({ value, selectedItemId }) => `${value} ${selectedItemId}`);
  useLayoutEffect(() => {
    const id = list.current?.querySelector('[data-selected=true]')?.id ?? '';
    for (const element of list.current
      ?.closest('[cmdk-root]')
      ?.querySelectorAll('[aria-controls], [role=listbox]') ?? [])
      element.setAttribute('aria-activedescendant', id);
  });
  return null;
}

/** A search field over a list, above the whole window. Import it late: it brings `cmdk`. */
export function Picker({
  label,
  placeholder,
  text,
  onText,
  besideField,
  belowField,
  startsAt,
  highlight,
  onEnter,
  problems,
  empty,
  children,
  ...overlay
}: PickerProps): ReactNode {
  const list = useRef<HTMLDivElement>(null);
  const [rowLimit, setRowLimit] = useState(ROWS_AT_ONCE);
  const rows = Children.toArray(children);
  const showMore = ({ currentTarget: { scrollHeight, scrollTop, clientHeight } }: UIEvent) => {
    const isNearEnd = scrollHeight - scrollTop - clientHeight < NEAR_END;
    if (isNearEnd && rowLimit < rows.length) setRowLimit(rowLimit + ROWS_AT_ONCE);
  };
  const type = (typed: string) => {
    onText(typed);
    setRowLimit(ROWS_AT_ONCE);
    // The first row is highlighted now, but cmdk scrolls to where the last one has gone.
    requestAnimationFrame(() => list.current?.scrollTo({ top: 0 }));
  };
  const pressEnter = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' || event.nativeEvent.isComposing) return;
    const button = event.target instanceof HTMLButtonElement ? event.target : null;
    if (!button && !onEnter) return;
    event.preventDefault();
    if (!button) return onEnter?.();
    // The button may go with its row, and the arrow keys with it.
    event.currentTarget.querySelector('input')?.focus();
    button.click();
  };
  return (
    <Overlay {...overlay}>
      <Command
        label={label ?? overlay.title}
        shouldFilter={false}
        vimBindings={false}
        defaultValue={startsAt}
        {...highlight}
        className="flex min-h-0 flex-col outline-none"
        onKeyDown={pressEnter}
      >
        <div className="shrink-0 border-b border-border" onKeyDown={keepCursorKeys} role="none">
          <div className="flex items-center">
            <Command.Input
              placeholder={placeholder}
              value={text}
              onValueChange={type}
              className={overlayFieldClasses}
            />
            {besideField}
            {overlay.hasNoHeading && (
              <span className="shrink-0 px-3 text-xs text-text-muted">ESC to close</span>
            )}
          </div>
          {belowField}
        </div>
        {problems && <div className="max-h-32 shrink-0 overflow-y-auto">{problems}</div>}
        <Command.List
          ref={list}
          label={label ?? overlay.title}
          className="max-h-100 scroll-py-1 overflow-y-auto p-1"
          onScroll={showMore}
        >
          {rows.slice(0, rowLimit)}
        </Command.List>
        <HighlightedRow list={list} />
        {empty && (
          <Command.Empty className="overflow-y-auto px-5 pt-3 pb-5 text-center wrap-anywhere text-text-muted">
            {empty}
          </Command.Empty>
        )}
      </Command>
    </Overlay>
  );
}

export function PickerGroup({ heading, children }: { heading?: ReactNode; children: ReactNode }): ReactNode {
  const shown = heading && (
    <span className="flex items-center gap-1.5 px-2 pt-2 pb-1 text-xs text-text-muted">{heading}</span>
  );
  return <Command.Group heading={shown}>{children}</Command.Group>;
}

interface PickerRowProps {
  value: string;
  icon: ReactNode;
  label: ReactNode;
  hint?: ReactNode;
  isDimmed?: boolean;
  /** Has a check mark. */
  isCurrent?: boolean;
  /** Is chosen when the mouse button goes down. */
  isChosenOnPress?: boolean;
  /** At the right end. */
  children?: ReactNode;
  onSelect?: () => void;
}

const shownText = (text: ReactNode) => (typeof text === 'string' ? shorten(text) : text);

export function PickerRow(properties: PickerRowProps): ReactNode {
  const { value, icon, label, hint, isDimmed, isCurrent, isChosenOnPress, children, onSelect } = properties;
  return (
    <Command.Item
      value={value}
      aria-current={isCurrent}
      onSelect={onSelect}
      onMouseDown={({ button }) => isChosenOnPress && button === 0 && onSelect?.()}
      // A row that is still there after the press would be chosen twice.
      onClickCapture={(event) => isChosenOnPress && event.stopPropagation()}
      className="group flex items-center gap-2.5 rounded px-2 py-1 text-text-muted data-[selected=true]:bg-menu-hover [&>svg]:shrink-0"
    >
      {icon}
      <div className="min-w-0 flex-1">
        <p className={classes('truncate', !isDimmed && 'text-text')}>{shownText(label)}</p>
        {hint && <p className="truncate text-xs">{shownText(hint)}</p>}
      </div>
      {isCurrent && <Check size={14} className="text-accent" />}
      {children}
    </Command.Item>
  );
}

/** A button at the left end of the footer. */
export function PickerAction(properties: {
  icon: ReactNode;
  children: string;
  onClick: () => void;
}): ReactNode {
  return (
    <button
      type="button"
      className="-ml-1.5 flex h-6 items-center gap-1.5 rounded px-1.5 hover:bg-hover hover:text-text"
      onClick={properties.onClick}
    >
      {properties.icon} {properties.children}
    </button>
  );
}

/** For the right end of the footer. */
export function ToggleHint({ keys }: { keys: string }): ReactNode {
  return (
    <span className="ml-auto flex items-center gap-1.5">
      <KeyCombo keys={keys} size="sm" /> to toggle
    </span>
  );
}
