/*
 * Turns the raw values of history entries into the short texts, colours and date groups that the
 * history shows. The functions keep no state, but several read the clock, so their result for the
 * same entry changes with time. Days are counted from local midnight, in the grouping as in the
 * date filter.
 */
import { fileName, relativePath } from '../../helpers/paths';

export const DAY_MS = 86_400_000;
const MONTHS = ['Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun', 'Jul', 'Aug', 'Sep', 'Oct', 'Nov', 'Dec'];

/**
 * `setHours` returns the new time in milliseconds, so this is a number and not a `Date`.
 */
const midnight = () => new Date().setHours(0, 0, 0, 0);
/**
 * Pads 4 to "04" and leaves longer numbers alone, which is why `localStamp` can pass the year
 * through it.
 */
const twoDigits = (value: number) => String(value).padStart(2, '0');

/** As "2026-03-04" and "09:05:00" with other separators, in local time. */
export function localStamp(timestamp: number, inDay: string, inTime: string): { day: string; time: string } {
  const date = new Date(timestamp);
  return {
    day: [date.getFullYear(), date.getMonth() + 1, date.getDate()].map(twoDigits).join(inDay),
    time: [date.getHours(), date.getMinutes(), date.getSeconds()].map(twoDigits).join(inTime),
  };
}

export function formatHistoryTimestamp(timestamp: number): string {
  const date = new Date(timestamp);
  // The year is shown just for entries from another year than the current one.
  const year = date.getFullYear() === new Date().getFullYear() ? '' : `, ${date.getFullYear()}`;
  return `${MONTHS[date.getMonth()]} ${date.getDate()}${year} · ${twoDigits(date.getHours())}:${twoDigits(date.getMinutes())}`;
}

/**
 * Rounds down at each step: 59 seconds give "59s ago", 3599 give "59m ago" and 90000 give "1d
 * ago".
 */
export function formatHistoryAge(timestamp: number): string {
  const seconds = Math.floor((Date.now() - timestamp) / 1000);
  if (seconds < 60) return `${seconds}s ago`;
  if (seconds < 3600) return `${Math.floor(seconds / 60)}m ago`;
  return seconds < 86_400 ? `${Math.floor(seconds / 3600)}h ago` : `${Math.floor(seconds / 86_400)}d ago`;
}

/**
 * 340 gives "340 ms" and 1234 gives "1.23s".
 */
export const formatHistoryDuration = (ms: number): string =>
  ms < 1000 ? `${Math.round(ms)} ms` : `${(ms / 1000).toFixed(2)}s`;

/**
 * Counts in steps of 1024, so 1536 bytes read "1.5 KB".
 */
export function formatHistorySize(bytes: number): string {
  if (bytes < 1024) return `${bytes} B`;
  return bytes < 1024 ** 2 ? `${(bytes / 1024).toFixed(1)} KB` : `${(bytes / 1024 ** 2).toFixed(1)} MB`;
}

export const countEntries = (count: number): string => `${count} ${count === 1 ? 'entry' : 'entries'}`;

/**
 * Counts the midnights between the entry and now by rounding up. One sent an hour before today's
 * midnight is 1/24 of a day back, which becomes 1, "YESTERDAY"; one sent exactly at midnight gives
 * 0, "TODAY", as does a later time. Day 6 is the last with a number. A caller can pass `today` to
 * group a whole list by the same midnight.
 */
export function historyDateGroup(timestamp: number, today = midnight()): string {
  const days = Math.ceil((today - timestamp) / DAY_MS);
  if (days <= 0) return 'TODAY';
  if (days === 1) return 'YESTERDAY';
  return days < 7 ? `${days} DAYS AGO` : 'OLDER';
}

/** Both ends belong to it; `end` is where today ends. */
export function historyDateRange(key: string, end = Date.now()): { from: number; to: number } | undefined {
  const today = midnight();
  if (key === 'today') return { from: today, to: end };
  // Ends one millisecond before midnight, because both ends count and midnight itself belongs to
  // today.
  if (key === 'yesterday') return { from: today - DAY_MS, to: today - 1 };
  // Six days back plus today make seven calendar days, the same span that `historyDateGroup` names
  // before "OLDER". Another key gives undefined, so no range.
  return key === 'week' ? { from: today - 6 * DAY_MS, to: end } : undefined;
}

const HISTORY_METHOD_COLORS = new Map([
  ['GET', 'text-http-get bg-httpbg-get'],
  ['POST', 'text-http-post bg-httpbg-post'],
  ['PUT', 'text-http-put bg-httpbg-put'],
  ['PATCH', 'text-http-patch bg-httpbg-patch'],
  ['DELETE', 'text-http-delete bg-httpbg-delete'],
  ['HEAD', 'text-http-head bg-httpbg-head'],
  ['OPTIONS', 'text-http-options bg-httpbg-options'],
  ['QUERY', 'text-http-query bg-httpbg-query'],
]);

/**
 * The lookup ignores case, and a missing or unlisted method gets neutral colours.
 */
export const historyMethodBadgeClass = (method = ''): string =>
  `max-w-20 shrink-0 truncate rounded border border-border px-1 font-mono text-xs font-semibold ${HISTORY_METHOD_COLORS.get(method.toUpperCase()) ?? 'bg-text-muted/15 text-text-muted'}`;

export function historyStatusColor(status: number | undefined, error: string | null | undefined): string {
  // Comes first so that an error outweighs a good status, and a missing or zero status counts as a
  // failure. Of the rest, 204 is a success and 302 a warning.
  if (error || !status || status >= 400) return 'text-status-error';
  return status < 300 ? 'text-status-success' : 'text-status-warning';
}

/**
 * Falls back to the bare file name when there is no relative path to show.
 */
export const historyRelativePath = (path: string, project: string | null): string =>
  relativePath(project, path) || fileName(path);
