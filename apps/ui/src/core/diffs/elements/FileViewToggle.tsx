import type { ReactNode } from 'react';

export type FileView = 'rendered' | 'source';
export type DiffMode = 'split' | 'unified';

interface ToggleProps<Value> {
  value: Value;
  onChange: (value: Value) => void;
}

function Toggle<Value extends string>(
  properties: ToggleProps<Value> & { label: string; options: [Value, string][] },
): ReactNode {
  const { label, options, value, onChange } = properties;
  return (
    <fieldset aria-label={label} className="flex h-6 shrink-0 rounded border border-border p-px">
      {options.map(([option, name]) => (
        <button
          key={option}
          type="button"
          aria-pressed={option === value}
          className="rounded-[3px] px-2 text-sm text-text-muted hover:text-text aria-pressed:bg-active aria-pressed:text-accent"
          onClick={() => onChange(option)}
        >
          {name}
        </button>
      ))}
    </fieldset>
  );
}

export const FileViewToggle = (properties: ToggleProps<FileView>): ReactNode => (
  <Toggle
    label="File view"
    options={[
      ['rendered', 'Rendered'],
      ['source', 'Source'],
    ]}
    {...properties}
  />
);

export const DiffModeToggle = (properties: ToggleProps<DiffMode>): ReactNode => (
  <Toggle
    label="Layout"
    options={[
      ['split', 'Split'],
      ['unified', 'Unified'],
    ]}
    {...properties}
  />
);
