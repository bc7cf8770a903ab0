import type { CSSProperties, ReactNode } from 'react';
import { SettingsSelect } from '../atoms';

export type Option<Value> = readonly [value: Value, label: string, style?: CSSProperties];

interface ChoiceProps<Value> {
  value: Value;
  options: readonly Option<Value>[];
  onChange: (value: Value) => void;
}

/** A drop-down of texts or numbers. */
export function Choice<Value extends string | number>({
  value,
  options,
  onChange,
}: ChoiceProps<Value>): ReactNode {
  // A value that was written into the file by hand would else show as the first option.
  const isOffered = options.some(([offered]) => offered === value);
  const shown: readonly Option<Value>[] = isOffered ? options : [...options, [value, String(value)]];
  return (
    <SettingsSelect
      value={value}
      onChange={({ target }) => onChange(shown[target.selectedIndex]?.[0] ?? value)}
    >
      {shown.map(([offered, label, style]) => (
        <option key={offered} value={offered} style={style}>
          {label}
        </option>
      ))}
    </SettingsSelect>
  );
}
