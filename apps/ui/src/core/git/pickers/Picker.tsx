import { Command } from 'cmdk';
import { Dialog } from 'radix-ui';
import type { ReactNode } from 'react';
import { classes } from '../../elements/classes';
import { DialogOverlay, useReturnedFocus } from '../../elements/Dialog';

interface PickerProps {
  label: string;
  icon: ReactNode;
  title: string;
  /** Beside the title. */
  header?: ReactNode;
  placeholder: string;
  text: string;
  onText: (text: string) => void;
  /** The value of the row that is highlighted at first. */
  startsAt?: string;
  empty: string;
  footer?: ReactNode;
  /** Escape goes there, instead of closing. */
  onBack?: () => void;
  onClose: () => void;
  /** The rows that pass the search, in their order. */
  children: ReactNode;
}

/** A search box over a list, above the whole window. */
export function Picker({
  label,
  icon,
  title,
  header,
  placeholder,
  text,
  onText,
  startsAt,
  empty,
  footer,
  onBack,
  onClose,
  children,
}: PickerProps): ReactNode {
  const returnedFocus = useReturnedFocus();
  return (
    <Dialog.Root open onOpenChange={onClose}>
      <Dialog.Portal>
        <DialogOverlay />
        <Dialog.Content
          aria-describedby={undefined}
          className="fixed top-[20%] left-1/2 z-40 w-[calc(100%-2rem)] max-w-2xl -translate-x-1/2 overflow-hidden rounded-md border border-border bg-modal-bg shadow-xl shadow-ui-shadow outline-none"
          {...returnedFocus}
          onOpenAutoFocus={(event) => {
            returnedFocus.onOpenAutoFocus();
            event.preventDefault();
            (event.target as HTMLElement).querySelector('input')?.focus();
          }}
          onEscapeKeyDown={(event) => {
            event.stopPropagation();
            if (!onBack) return;
            event.preventDefault();
            onBack();
          }}
          onMouseDown={(event) => {
            // Typing goes on in the box, whatever is clicked.
            if (!(event.target instanceof HTMLInputElement)) event.preventDefault();
          }}
        >
          <div className="flex h-9 items-center gap-2 border-b border-border px-3 text-text-muted">
            {icon}
            <Dialog.Title className="truncate font-medium text-text">{title}</Dialog.Title>
            {header}
            <span className="ml-auto shrink-0 text-xs">ESC to {onBack ? 'go back' : 'close'}</span>
          </div>
          <Command label={label} shouldFilter={false} defaultValue={startsAt} loop>
            <Command.Input
              placeholder={placeholder}
              value={text}
              onValueChange={onText}
              className="h-10 w-full border-b border-border bg-transparent px-3 outline-none placeholder:text-text-muted"
            />
            <Command.List className="max-h-[min(400px,50vh)] scroll-py-1 overflow-y-auto p-1">
              {children}
              <Command.Empty className="p-4 text-center wrap-anywhere text-text-muted">{empty}</Command.Empty>
            </Command.List>
          </Command>
          {footer && (
            <div className="flex h-7 items-center gap-4 border-t border-border px-3 text-xs text-text-muted">
              {footer}
            </div>
          )}
        </Dialog.Content>
      </Dialog.Portal>
    </Dialog.Root>
  );
}

interface PickerRowProps {
  value: string;
  icon: ReactNode;
  label: ReactNode;
  hint?: string;
  isDimmed?: boolean;
  /** At the right end. */
  children?: ReactNode;
  onSelect?: () => void;
}

export function PickerRow({
  value,
  icon,
  label,
  hint,
  isDimmed,
  children,
  onSelect,
}: PickerRowProps): ReactNode {
  return (
    <Command.Item
      value={value}
      onSelect={onSelect}
      className="flex items-center gap-2.5 rounded px-2 py-1 text-text-muted data-[selected=true]:bg-menu-hover"
    >
      {icon}
      <div className="min-w-0 flex-1">
        <p className={classes('truncate', !isDimmed && 'text-text')}>{label}</p>
        {hint && <p className="truncate text-xs">{hint}</p>}
      </div>
      {children}
    </Command.Item>
  );
}
