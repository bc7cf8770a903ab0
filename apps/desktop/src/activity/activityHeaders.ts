/*
 * Turns the stored activity dates into request headers. Nothing here records the day: the headers
 * stop only when the settings passed in hold today's UTC date.
 */
import type { UserSettings } from '@pelmor/contract';

const DAY_MS = 86_400_000;

export const utcDate = (now: Date): string => now.toISOString().slice(0, 10);

function installAgeBucket(firstSeen: string | undefined, today: string): string {
  const days = Math.floor((Date.parse(today) - Date.parse(firstSeen ?? '')) / DAY_MS);
  // A missing date makes `days` NaN, which `days < 0` would let through to `gte180d`.
  if (!(days >= 0)) return 'unknown';
  const limit = [7, 30, 180].find((below) => days < below);
  return limit ? `lt${limit}d` : 'gte180d';
}

/** Tell the registry, once a UTC day, that this installation was active. */
export function buildActivityHeaders(activity: UserSettings['activity'], now: Date): Record<string, string> {
  const { first_seen: firstSeen, last_active: lastActive } = activity ?? {};
  const today = utcDate(now);
  if (lastActive === today) return {};
  // ISO dates sort as text, so `<` drops a future date.
  return {
    'X-Pelmor-Active': !lastActive && firstSeen ? 'day,ever' : 'day',
    'X-Pelmor-Install-Age': installAgeBucket(firstSeen, today),
    ...(lastActive && lastActive < today && { 'X-Pelmor-Last-Active': lastActive }),
  };
}
