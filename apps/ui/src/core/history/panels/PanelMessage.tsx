/*
 * Centres a message with an optional smaller hint below it, in a status region that screen readers
 * announce.
 */
import type { ReactNode } from 'react';

export function PanelMessage({ children, hint }: { children: ReactNode; hint?: string }): ReactNode {
  return (
    <div role="status" className="px-4 py-8 text-center wrap-anywhere text-text-muted">
      <p className="flex items-center justify-center gap-2">{children}</p>
      {hint && <p className="mt-1 text-xs">{hint}</p>}
    </div>
  );
}
