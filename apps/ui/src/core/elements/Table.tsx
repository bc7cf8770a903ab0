/*
 * Thin wrappers that give the native table elements the app's look and pass on their other
 * properties, so handlers, `colSpan` and the like work as usual.
 */
import type { ComponentProps, ReactNode } from 'react';
import { classes } from './classes';

export function Table({ className, ...properties }: ComponentProps<'table'>): ReactNode {
  // A wide table scrolls in this box instead of stretching its parent; `className` goes to the
  // table, not the box.
  return (
    <div className="w-full overflow-auto">
      <table className={classes('w-full caption-bottom text-sm', className)} {...properties} />
    </div>
  );
}

export function TableBody({ className, ...properties }: ComponentProps<'tbody'>): ReactNode {
  // The last row drops its line, which would otherwise double a border around the table.
  return <tbody className={classes('[&_tr:last-child]:border-0', className)} {...properties} />;
}

export function TableRow({ className, ...properties }: ComponentProps<'tr'>): ReactNode {
  // A row looks selected only when the caller sets `data-state` to "selected".
  const own = 'border-b border-border hover:bg-hover data-[state=selected]:bg-active';
  return <tr className={classes(own, className)} {...properties} />;
}

export function TableCell({ className, ...properties }: ComponentProps<'td'>): ReactNode {
  return <td className={classes('align-middle', className)} {...properties} />;
}
