import type { ReactNode } from 'react';

const BARS = ['h-6 w-1/3', 'h-3 w-11/12', 'h-3 w-3/4', 'h-10', 'h-28', 'h-3 w-1/2'];

export function BlockDiffSkeleton({ columns = 2 }: { columns?: 1 | 2 }): ReactNode {
  const column = (
    <div className="flex flex-1 animate-pulse flex-col gap-3 p-6">
      {BARS.map((bar) => (
        <div key={bar} className={`rounded bg-active ${bar}`} />
      ))}
    </div>
  );
  return (
    <div
      role="status"
      aria-busy="true"
      aria-label="Loading"
      className="flex h-full animate-late-in divide-x divide-border"
    >
      {column}
      {columns === 2 && column}
    </div>
  );
}
