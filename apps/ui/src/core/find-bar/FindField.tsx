import type { KeyboardEvent, ReactNode, Ref } from 'react';
import { classes } from '../elements/classes';
import { RegexHighlightOverlay } from './RegexHighlightOverlay';

interface FindFieldProps {
  label: 'Find' | 'Replace';
  value: string;
  isRegex?: boolean;
  isInvalid?: boolean;
  autoFocus?: boolean;
  fieldRef?: Ref<HTMLTextAreaElement>;
  onChange: (value: string) => void;
  onKeyDown: (event: KeyboardEvent) => void;
}

/** The field and the coloured text under it must break their lines at the same places. */
const TEXT = 'px-1.5 py-[3px] font-mono text-sm leading-4';

/** One line that grows with its text, up to four. */
export function FindField(field: FindFieldProps): ReactNode {
  const { label, value, isRegex = false, isInvalid = false } = field;
  return (
    <div
      className={classes(
        'relative min-w-24 flex-1 rounded border bg-editor focus-within:border-accent',
        isInvalid ? 'border-error focus-within:border-error' : 'border-border',
      )}
    >
      {isRegex && <RegexHighlightOverlay value={value} className={TEXT} />}
      <textarea
        ref={field.fieldRef}
        rows={1}
        aria-label={label}
        placeholder={label}
        aria-invalid={isInvalid}
        autoComplete="off"
        spellCheck={false}
        // biome-ignore lint/a11y/noAutofocus: the bar opens because somebody wants to type into it.
        autoFocus={field.autoFocus}
        value={value}
        onChange={({ target }) => field.onChange(target.value)}
        onKeyDown={field.onKeyDown}
        className={classes(
          'relative block field-sizing-content max-h-[70px] w-full resize-none bg-transparent outline-none placeholder:text-light',
          TEXT,
          isRegex && value && 'regex-hl-input',
        )}
      />
    </div>
  );
}
