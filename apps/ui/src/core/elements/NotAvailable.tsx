import type { ReactNode } from 'react';

/** Stands where a later version has a screen. */
export function NotAvailable({ name }: { name: string }): ReactNode {
  return (
    <div className="flex h-full flex-col items-center justify-center gap-1 p-6 text-center">
      <p className="font-medium">{name}</p>
      <p className="text-sm text-text-muted">Not available in this version yet.</p>
    </div>
  );
}
