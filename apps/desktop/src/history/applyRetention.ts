import type { HistoryEntry } from '@pelmor/contract';

const DAY_MS = 86_400_000;

/** One day keeps what was recorded since midnight, two add yesterday. */
export function applyRetention(entries: HistoryEntry[], days: number | undefined): HistoryEntry[] {
  if (!days || days < 1) return entries;
  const cutoff = new Date().setHours(0, 0, 0, 0) - (Math.min(days, 90) - 1) * DAY_MS;
  return entries.filter(({ timestamp }) => timestamp >= cutoff);
}
