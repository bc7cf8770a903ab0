/*
 * Holds the building blocks of the settings page: cards, captions, rows, errors and the basic
 * controls. A row hands its title down through a context, and the switch, the drop-down and the
 * text field inside it take that as their accessible name. The controls keep no state: the value
 * comes from the caller, and changes go back to it.
 */
import type { UserSettings } from '@pelmor/contract';
import { type ComponentProps, createContext, type ReactNode, use } from 'react';
import { classes } from '../elements/classes';
import { fieldClasses } from '../elements/fieldClasses';

/** Names the controls of a row for assistive technology. */
const RowTitle = createContext<string | undefined>(undefined);

/**
 * The description may be any node, so it can hold links or markup; the title must be text, as it
 * also names the controls.
 */
export interface RowTexts {
  title: string;
  description?: ReactNode;
}

/**
 * What `SettingsTab` passes to a row that brings its own component.
 */
export type RowProps = RowTexts & { settings: UserSettings };

interface SettingsRowProps extends RowTexts {
  control?: ReactNode;
  /** What the row is about is on this machine. */
  isInstalled?: boolean;
  /** Progress, errors and results, below the row. */
  children?: ReactNode;
}

export function SettingsRow({
  title,
  description,
  control,
  isInstalled,
  children,
}: SettingsRowProps): ReactNode {
  // The "Installed" mark is part of the description's paragraph, so it doesn't show on a row
  // without a description. The children are inside the context too, so controls among them get the
  // same name.
  return (
    <RowTitle value={title}>
      <div className="flex flex-col gap-2 bg-panel px-3.5 py-2.5">
        <div className="flex flex-wrap items-center gap-x-5 gap-y-2">
          <div className="min-w-0 flex-1 basis-40 wrap-anywhere">
            <div className="font-medium">{title}</div>
            {description && (
              <p className="text-sm text-text-muted">
                {description}
                {isInstalled && <span className="font-medium text-success"> Installed</span>}
              </p>
            )}
          </div>
          <div className="flex max-w-full items-center gap-1.5">{control}</div>
        </div>
        {children}
      </div>
    </RowTitle>
  );
}

/** The gaps are the dividers, so that rows which the search hides leave none behind. */
export function SettingsCard({
  isSearched,
  children,
}: {
  /** The search hides the rows that it doesn't find. */
  isSearched?: boolean;
  children: ReactNode;
}): ReactNode {
  // The last class hides the card once no direct child is without `hidden`, which also holds for a
  // card with no rows. Whoever hides a row must therefore set `hidden` on the card's direct child,
  // not deeper. `SettingsTab` finds the first match by `data-searched`, which React leaves out
  // when `isSearched` is undefined.
  return (
    <div
      data-searched={isSearched}
      className="flex flex-col gap-px overflow-hidden rounded-md border border-border-subtle bg-border-subtle not-has-[>:not([hidden])]:hidden"
    >
      {children}
    </div>
  );
}

export function SettingsCaption({
  children,
  actions,
}: {
  children: ReactNode;
  actions?: ReactNode;
}): ReactNode {
  return (
    <div className="mt-3 mb-1 flex min-h-6 items-center gap-1">
      <h3 className="flex flex-1 items-center gap-1.5 text-xs font-semibold tracking-[.06em] text-text-muted uppercase">
        {children}
      </h3>
      {actions}
    </div>
  );
}

/**
 * The alert role has a screen reader announce the text as soon as it appears.
 */
export function SettingsError({ children, id }: { children: ReactNode; id?: string }): ReactNode {
  return (
    <p id={id} role="alert" className="text-sm wrap-anywhere text-error select-text">
      {children}
    </p>
  );
}

interface ToggleSwitchProps {
  checked: boolean;
  onChange: (checked: boolean) => void;
  disabled?: boolean;
  /** Outside a `SettingsRow`. */
  label?: string;
}

/**
 * Reports the opposite of `checked` and doesn't flip by itself, so the caller must pass the new
 * value back for the switch to move.
 */
export function ToggleSwitch({ checked, onChange, disabled, label }: ToggleSwitchProps): ReactNode {
  // Undefined outside a row, so there `label` has to give the name; inside one, `label` still
  // takes precedence.
  const title = use(RowTitle);
  // `aria-disabled` doesn't stop clicks, hence the check in the handler.
  return (
    <button
      type="button"
      aria-label={label ?? title}
      aria-pressed={checked}
      // A button that is really disabled would drop the keyboard's focus while its call runs.
      aria-disabled={disabled}
      onClick={() => disabled || onChange(!checked)}
      className="flex h-[18px] w-8 shrink-0 items-center rounded-full border border-text-muted/60 px-0.5 outline-offset-2 transition-colors aria-disabled:cursor-not-allowed aria-disabled:opacity-50 aria-pressed:border-accent aria-pressed:bg-accent"
    >
      <span
        className={classes(
          'size-3 rounded-full transition',
          checked ? 'translate-x-3.5 bg-bg' : 'bg-text-muted',
        )}
      />
    </button>
  );
}

/**
 * The properties are spread last, so a caller can replace the accessible name. `className` is
 * taken out beforehand and joined to the shared classes, or it would replace them.
 */
export function SettingsSelect({ className, ...properties }: ComponentProps<'select'>): ReactNode {
  return (
    <select
      aria-label={use(RowTitle)}
      className={classes(fieldClasses, 'max-w-64 min-w-48 px-1', className)}
      {...properties}
    />
  );
}

/**
 * Works outside a row if an `aria-label` is passed, as the search field does. Spell check and
 * autocompletion are off unless the caller's properties say otherwise.
 */
export function SettingsTextInput({ className, ...properties }: ComponentProps<'input'>): ReactNode {
  return (
    <input
      aria-label={use(RowTitle)}
      spellCheck={false}
      autoComplete="off"
      className={classes(fieldClasses, 'w-48', className)}
      {...properties}
    />
  );
}
