import type { ReactNode } from 'react';
import { classes } from './classes';

/** Where it has no room, a document loses its ending before its name is cut. */
export function FileName({ name, className }: { name: string; className?: string }): ReactNode {
  const [, stem, ending] = /^(.+)(\.pelm)$/.exec(name) ?? [];
  if (!ending) return <span className={classes('truncate', className)}>{name}</span>;
  return (
    <span className={classes('whole-parts', className)}>
      <span className="max-w-full truncate">{stem}</span>
      <span>{ending}</span>
    </span>
  );
}
