/*
 * Centres a title with an optional smaller line below, for places without content.
 */
import type { ReactNode } from 'react';

export function Nothing({ title, children }: { title: string; children?: ReactNode }): ReactNode {
  return (
    <div className="py-12 text-center">
      <p>{title}</p>
      <p className="mt-1 text-sm text-text-muted">{children}</p>
    </div>
  );
}
