/*
 * The input itself holds the typed text, which is read when Enter, Escape or a blur passes it to
 * submitName. The error and the waiting state come back through `naming`, and typing or focusing
 * clears the error. Pointer and key events stop here, so that the tree doesn't take them for its
 * rows.
 */
import { type ReactNode, useEffect, useRef } from 'react';
import { classes } from '../elements/classes';
import { clearNamingError, submitName } from './naming';
import type { Naming } from './useExplorerStore';

/** The field in a row for the name of something new, or for a new name. */
export function NodeRenameInput(properties: { name: string; isFolder: boolean; naming: Naming }): ReactNode {
  const { name, isFolder, naming } = properties;
  const field = useRef<HTMLInputElement>(null);
  // Depends on nothing that changes while typing, so an error that arrives doesn't move the
  // selection.
  useEffect(() => {
    const input = field.current;
    if (!input) return;
    input.focus();
    // A file's ending mostly stays.
    const ending = isFolder ? -1 : input.value.indexOf('.');
    // `notes.test.md` gets `notes` selected, up to the first dot. `.env` gets only the cursor at
    // its start, and a folder `v1.2` is selected whole.
    input.setSelectionRange(0, ending < 0 ? input.value.length : ending);
  }, [isFolder]);

  return (
    <span className="relative min-w-0 flex-1">
      <input
        ref={field}
        aria-label="Name"
        aria-invalid={naming.error !== null}
        defaultValue={name}
        readOnly={naming.isSubmitting}
        spellCheck={false}
        autoComplete="off"
        className={classes(
          'h-5 w-full rounded-xs border bg-bg px-1 text-text outline-none',
          naming.error ? 'border-status-error' : 'border-accent',
        )}
        onPointerDown={(event) => event.stopPropagation()}
        onClick={(event) => event.stopPropagation()}
        onDoubleClick={(event) => event.stopPropagation()}
        onContextMenu={(event) => event.stopPropagation()}
        onFocus={clearNamingError}
        onInput={clearNamingError}
        onBlur={(event) => void submitName(event.currentTarget.value, { isLeaving: true })}
        onKeyDown={(event) => {
          event.stopPropagation();
          // While an input method is composing, Enter confirms its suggestion and not the name.
          if (event.nativeEvent.isComposing || (event.key !== 'Enter' && event.key !== 'Escape')) return;
          event.preventDefault();
          // Escape is reported as leaving, just like a blur, and hands over the text too.
          void submitName(event.currentTarget.value, { isLeaving: event.key === 'Escape' });
        }}
      />
      {naming.error && (
        <span
          role="alert"
          className="absolute top-full left-0 z-10 mt-px max-w-full rounded-xs whitespace-normal wrap-anywhere border border-status-error bg-overlay px-1.5 py-0.5 text-xs text-status-error"
        >
          {naming.error}
        </span>
      )}
    </span>
  );
}
