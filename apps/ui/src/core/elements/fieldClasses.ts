/** Text fields and drop-downs of forms. The open list of a drop-down takes its colours from here, too. */
export const fieldClasses =
  'h-7 min-w-0 rounded border border-border bg-editor px-2 text-text placeholder:text-text-muted disabled:opacity-50 aria-invalid:border-error';
