import type { HistoryEntry } from '@pelmor/contract';

const DAY_MS = 86_400_000;

/** One day keeps what was recorded since midnight, two add yesterday. */
export function retentionCutoff(days: number | undefined): number {
  if (!days || days < 1) return Number.NEGATIVE_INFINITY;
  return new Date().setHours(0, 0, 0, 0) - (days - 1) * DAY_MS;
}

export function applyRetention(entries: HistoryEntry[], days: number | undefined): HistoryEntry[] {
  const cutoff = retentionCutoff(days);
  return entries.filter(({ timestamp }) => timestamp >= cutoff);
}
