/*
 * Edits the number of days that history is kept, by typing or with two arrow buttons. Typed text
 * is a draft that may be out of range and shows a problem meanwhile. Saving forces it into the
 * limits of the settings table, and the field then shows `stored` again.
 */
import { settingsTable } from '@pelmor/contract';
import { ChevronDown, ChevronUp } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { IconButton } from '../../elements/Button';
import { saveSettings } from '../../settings/settingsStore';
import { SettingsError, SettingsTextInput } from '../atoms';
import { useSavedWhenLeft } from '../typedSettings';

const { min, max } = settingsTable.history.retention_days;
const STEPS = [
  { by: 1, label: 'One day more', Icon: ChevronUp },
  { by: -1, label: 'One day less', Icon: ChevronDown },
];

export function HistoryRetentionControl({ stored }: { stored: number }): ReactNode {
  // `over` is the stored value at the time of typing. A draft typed over 30 is dropped as soon as
  // `stored` becomes 60.
  const [typed, setTyped] = useState<{ text: string; over: number } | null>(null);
  // Another window has changed it meanwhile.
  if (typed && typed.over !== stored) setTyped(null);
  // An emptied field counts as the stored value, not as 0.
  const days = typed?.text ? Number(typed.text) : stored;
  const problem = days < min ? `Min is ${min} day` : days > max && `Max is ${max} days`;

  // With 45 typed, the upper arrow saves 46, and at `max` it saves `max` again.
  const save = (chosen: number) => {
    setTyped(null);
    saveSettings({ history: { retention_days: Math.min(max, Math.max(min, Math.round(chosen))) } });
  };
  // After Enter the draft is gone, so the blur that follows does not save a second time.
  const leave = () => (typed?.text ? save(days) : setTyped(null));
  useSavedWhenLeft(leave);
  return (
    <div className="flex flex-col items-end gap-1">
      <div className="flex items-center gap-1">
        <SettingsTextInput
          className="w-14 text-right"
          inputMode="numeric"
          aria-invalid={Boolean(problem)}
          value={typed?.text ?? stored}
          onChange={({ target }) => setTyped({ text: target.value.replace(/\D/g, ''), over: stored })}
          onBlur={leave}
          onKeyDown={({ key }) => key === 'Enter' && leave()}
        />
        <div className="flex flex-col">
          {STEPS.map(({ by, label, Icon }) => (
            <IconButton
              key={label}
              label={label}
              className="h-3.5 w-5"
              // The field would lose the focus and save first.
              onMouseDown={(event) => event.preventDefault()}
              onClick={() => save(days + by)}
            >
              <Icon size={12} />
            </IconButton>
          ))}
        </div>
        <span className="text-text-muted">days</span>
      </div>
      {problem && <SettingsError>{problem}</SettingsError>}
    </div>
  );
}
