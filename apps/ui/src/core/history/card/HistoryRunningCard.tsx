/*
 * Draws a placeholder for a running request, with a spinner and two pulsing bars; it has no props
 * or state, so its parent decides when it shows. Without a method, the badge takes its neutral
 * colours.
 */
import { LoaderCircle } from 'lucide-react';
import type { ReactNode } from 'react';
import { historyMethodBadgeClass } from '../entries/formatting';

export function HistoryRunningCard(): ReactNode {
  return (
    <div className="mx-2 mt-2 flex shrink-0 flex-col gap-2 rounded border border-border p-2">
      <div className="flex items-center gap-2 text-xs text-text-muted">
        <span className={historyMethodBadgeClass()}>...</span>
        Running
        <LoaderCircle size={12} aria-hidden className="ml-auto animate-spin" />
      </div>
      <div className="h-3 w-3/4 animate-pulse rounded bg-active" />
      <div className="h-2.5 w-1/3 animate-pulse rounded bg-active" />
    </div>
  );
}
