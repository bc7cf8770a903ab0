import { Check, Copy, Search, X } from 'lucide-react';
import { type ComponentProps, type ReactNode, useState } from 'react';
import { Button, IconButton } from '../elements/Button';
import { ConfirmDialog } from '../elements/ConfirmDialog';
import { classes } from '../elements/classes';
import { useCopied } from '../helpers/useCopied';

// Small parts that the tree and both tables share.

export const FIELD = 'h-7 min-w-0 rounded border border-border bg-bg px-2';
export const ON_HOVER =
  'opacity-0 group-focus-within:opacity-100 group-hover:opacity-100 checked:opacity-100';
export const plural = (count: number): string => (count === 1 ? '' : 's');

export function toggledIn(set: ReadonlySet<string>, item: string): Set<string> {
  const next = new Set(set);
  if (!next.delete(item)) next.add(item);
  return next;
}

export const Checkbox = ({
  label,
  className,
  ...properties
}: ComponentProps<'input'> & { label: string }): ReactNode => (
  <input
    type="checkbox"
    aria-label={label}
    className={classes('shrink-0 accent-accent', className)}
    {...properties}
  />
);

interface SelectionProps {
  selected: ReadonlySet<string>;
  onSelect(selected: Set<string>): void;
}

export function SelectAll({ all, selected, onSelect }: SelectionProps & { all: string[] }): ReactNode {
  const isAll = all.length > 0 && all.every((item) => selected.has(item));
  return <Checkbox label="Select all" checked={isAll} onChange={() => onSelect(new Set(isAll ? [] : all))} />;
}

export function SelectionBar({
  title,
  selected,
  onSelect,
  onDelete,
}: SelectionProps & { title: string; onDelete(): void }): ReactNode {
  const [isAsking, setIsAsking] = useState(false);
  if (selected.size === 0) return null;
  return (
    <div className="flex items-center gap-2 rounded bg-surface px-2 py-1">
      <span className="mr-auto">{selected.size} selected</span>
      <Button className="h-6" onClick={() => onSelect(new Set())}>
        Clear
      </Button>
      <Button className="h-6" look="danger" onClick={() => setIsAsking(true)}>
        Delete selected
      </Button>
      {isAsking && (
        <ConfirmDialog
          title={title}
          message={`Delete ${selected.size} selected variable${plural(selected.size)}?`}
          confirmLabel="Delete"
          variant="danger"
          onCancel={() => setIsAsking(false)}
          onConfirm={() => {
            setIsAsking(false);
            onDelete();
          }}
        />
      )}
    </div>
  );
}

interface SearchFieldProps extends Pick<ComponentProps<'input'>, 'ref'> {
  placeholder: string;
  value: string;
  onChange(value: string): void;
}

export function SearchField({ placeholder, value, onChange, ref }: SearchFieldProps): ReactNode {
  return (
    <div className="relative flex min-w-0 shrink-0 grow-0 items-center">
      <Search size={13} className="absolute left-2 text-text-muted" />
      <input
        ref={ref}
        aria-label={placeholder.replace('...', '')}
        placeholder={placeholder}
        spellCheck={false}
        value={value}
        className={classes(FIELD, 'w-full pl-7', value && 'pr-7')}
        onChange={({ target }) => onChange(target.value)}
        onKeyDown={({ key }) => key === 'Escape' && onChange('')}
      />
      {value && (
        <IconButton label="Clear search" className="absolute right-0.5" onClick={() => onChange('')}>
          <X size={13} />
        </IconButton>
      )}
    </div>
  );
}

export function CopyButton({ text }: { text: string }): ReactNode {
  const { isCopied, copy } = useCopied();
  return (
    <IconButton label="Copy value" className={classes(!isCopied && ON_HOVER)} onClick={() => void copy(text)}>
      {isCopied ? <Check size={13} className="text-success" /> : <Copy size={13} />}
    </IconButton>
  );
}

interface NameFieldProps {
  label: string;
  initial?: string;
  placeholder?: string;
  className?: string;
  /** Enter, or leaving the field. */
  onCommit(text: string, isByKey: boolean): void;
  onCancel(): void;
  onChange?(text: string): void;
}

const focusAndSelect = (field: HTMLInputElement | null) => {
  field?.focus();
  field?.select();
};

/** A name that is edited in its place. */
export function NameField({
  label,
  initial = '',
  placeholder,
  className,
  onCommit,
  onCancel,
  onChange,
}: NameFieldProps): ReactNode {
  const [text, setText] = useState(initial);
  const [state] = useState({ isEnded: false });
  return (
    <input
      ref={focusAndSelect}
      data-commits-on-blur
      aria-label={label}
      placeholder={placeholder}
      spellCheck={false}
      value={text}
      className={classes(FIELD, 'h-6 px-1', className)}
      onChange={({ target }) => {
        state.isEnded = false;
        setText(target.value);
        onChange?.(target.value);
      }}
      onBlur={() => state.isEnded || onCommit(text, false)}
      onKeyDown={(event) => {
        event.stopPropagation();
        if (event.nativeEvent.isComposing || (event.key !== 'Enter' && event.key !== 'Escape')) return;
        event.preventDefault();
        // The blur that follows must not commit again.
        state.isEnded = true;
        if (event.key === 'Enter') onCommit(text, true);
        else onCancel();
      }}
    />
  );
}
