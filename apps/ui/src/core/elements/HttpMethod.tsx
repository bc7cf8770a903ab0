/*
 * Shows a request method as given, in the colour the theme has for it.
 */
import type { ReactNode } from 'react';
import { classes } from './classes';

export function HttpMethod({ method, className }: { method: string; className?: string }): ReactNode {
  // Only plain letters may enter the variable's name: "GET" reads `--http-get`, "M-SEARCH" reads
  // `--http-other`. Where the theme lacks that variable, `--syntax-tag` colours the text.
  const name = /^[a-z]+$/i.test(method) ? method.toLowerCase() : 'other';
  return (
    <span
      className={classes('font-mono font-bold', className)}
      style={{ color: `var(--http-${name}, var(--syntax-tag))` }}
    >
      {method}
    </span>
  );
}
