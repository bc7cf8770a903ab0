import type { ReactNode } from 'react';

/** A thin bar at the top of a view, for work of unknown length. */
export function ProgressBar({ label }: { label: string }): ReactNode {
  return (
    <div
      role="progressbar"
      aria-label={label}
      className="absolute inset-x-0 top-0 z-10 h-0.5 overflow-hidden"
    >
      <div className="h-full w-1/3 animate-sweep bg-accent" />
    </div>
  );
}
