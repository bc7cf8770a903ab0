import type { ReactNode } from 'react';

/** Holds the place of a file that is being read; a short wait shows nothing. */
export function BlobLoadingSkeleton({ columns = 2 }: { columns?: 1 | 2 }): ReactNode {
  return (
    <div
      role="status"
      aria-busy="true"
      aria-label="Loading"
      className="flex h-full animate-fade-in divide-x divide-border [animation-delay:200ms] [animation-fill-mode:backwards]"
    >
      {Array.from({ length: columns }, (_, column) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the columns are all alike
        <div key={column} className="flex flex-1 animate-pulse flex-col">
          <div className="flex h-7 items-center border-b border-border px-3">
            <div className="h-2 w-24 rounded bg-active" />
          </div>
          <div className="flex flex-1 flex-col items-center justify-center gap-3">
            <div className="aspect-video w-2/3 rounded bg-active" />
            <div className="h-2 w-24 rounded bg-active" />
          </div>
        </div>
      ))}
    </div>
  );
}
