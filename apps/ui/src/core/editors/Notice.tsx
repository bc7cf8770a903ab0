/*
 * Lays out one bar with a message, an optional warning icon and optional buttons, which wrap when
 * space is short.
 */
import { TriangleAlert } from 'lucide-react';
import type { ReactNode } from 'react';

interface NoticeProps {
  children: ReactNode;
  /** What the user can do about it. */
  actions?: ReactNode;
  isWarning?: boolean;
}

/** A bar above an editor. */
export function Notice({ children, actions, isWarning = false }: NoticeProps): ReactNode {
  // Screen readers announce an alert at once, while a status waits until they are idle, so
  // progress and offers don't interrupt.
  return (
    <div
      role={isWarning ? 'alert' : 'status'}
      className="flex min-h-9 shrink-0 flex-wrap items-center gap-x-3 gap-y-1.5 border-b border-border bg-surface px-3 py-1"
    >
      {isWarning && <TriangleAlert size={14} className="shrink-0 text-warning" />}
      <p className="min-w-40 flex-1 select-text">{children}</p>
      {actions && <div className="flex flex-wrap gap-1.5">{actions}</div>}
    </div>
  );
}
