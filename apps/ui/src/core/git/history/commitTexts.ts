/**
 * Turns raw git text into what the history displays: ref badges, web links, co-authors, dates,
 * reflowed messages and initials. The functions keep no state and meet unusable input with an
 * empty result, null or a placeholder instead of an exception, so components can call them while
 * data is still missing.
 */
export interface RefBadge {
  name: string;
  kind: 'head' | 'tag' | 'remote' | 'branch';
}

/** From git's decoration: "HEAD -> main, origin/main, tag: 1.0". */
export const parseCommitRefs = (refs: string): RefBadge[] =>
  refs.split(', ').flatMap((piece): RefBadge | [] => {
    const name = piece.trim();
    // A detached checkout has a bare HEAD, which then is the badge's name. Tags are tested before
    // the slash below, so a tag such as "release/1.0" isn't taken for a remote branch.
    if (name === 'HEAD' || name.startsWith('HEAD -> '))
      return { name: name.replace('HEAD -> ', ''), kind: 'head' };
    if (name.startsWith('tag: ')) return { name: name.slice('tag: '.length), kind: 'tag' };
    // Drops the empty piece that splitting an empty string yields, and pointers such as
    // origin/HEAD.
    if (!name || name.endsWith('/HEAD')) return [];
    return { name, kind: name.includes('/') ? 'remote' : 'branch' };
  });

function hostAndPathOf(remote: string): [host?: string, path?: string] {
  // The short SSH form has a colon between host and path and no scheme, so URL can't be used for
  // it. Other remotes need a listed scheme; a local path gives an empty pair.
  const short = /^[\w.-]+@([^:/]+):(.+)$/.exec(remote);
  if (short) return [short[1], short[2]];
  if (!/^(https?|ssh|git):\/\//i.test(remote) || !URL.canParse(remote)) return [];
  const { hostname, pathname } = new URL(remote);
  return [hostname, pathname];
}

/** The commit's page at the service that hosts the remote. */
export function buildCommitWebUrl(
  remote: string | null | undefined,
  hash: string,
): { url: string; provider: string } | null {
  const [host, written = ''] = hostAndPathOf(remote?.trim() ?? '');
  // "/team/app.git/" becomes "team/app": the slashes go first, or the .git ending wouldn't be at
  // the end.
  const path = written.replace(/^\/+|\/+$/g, '').replace(/\.git$/, '');
  if (!host || !path) return null;
  const link = (provider: string, page: string) => ({
    url: `https://${host}/${path}/${page}/${hash}`,
    provider,
  });
  if (host.includes('gitlab')) return link('GitLab', '-/commit');
  if (host.includes('bitbucket')) return link('Bitbucket', 'commits');
  return link(host.includes('github') ? 'GitHub' : host, 'commit');
}

export function parseCoAuthors(body = ''): { name: string; email: string }[] {
  const found = [...body.matchAll(/^co-authored-by:([^<\n]+)<([^>\n]+)>[ \t]*$/gim)];
  const all = found.map(([, name = '', email = '']) => ({ name: name.trim(), email }));
  // The first entry for an email wins. The card uses the email as its key, so it must be unique.
  return all.filter(({ email }, index) => all.findIndex((other) => other.email === email) === index);
}

/**
 * Ordered from long to short, because the first unit that fits is taken.
 */
const UNITS = [
  ['year', 31_536_000],
  ['month', 2_592_000],
  ['week', 604_800],
  ['day', 86_400],
  ['hour', 3600],
  ['minute', 60],
] as const;

export function formatRelativeDate(date: string, now = Date.now(), locale?: string): string {
  const elapsed = Math.round((now - Date.parse(date)) / 1000);
  if (Number.isNaN(elapsed)) return '';
  // 5400 seconds reach 'hour', and 5400 / 3600 truncates to 1, so the result is one hour ago.
  // Below a minute the divisor 60 always gives 0, which reads as "now" in English. A date in the
  // future has a negative elapsed time and comes out as "in …".
  const [unit, seconds] =
    UNITS.find(([, length]) => Math.abs(elapsed) >= length) ?? (['second', 60] as const);
  return new Intl.RelativeTimeFormat(locale, { numeric: 'auto' }).format(
    -Math.trunc(elapsed / seconds),
    unit,
  );
}

export const formatLongDate = (date: string): string =>
  Number.isNaN(Date.parse(date))
    ? ''
    : new Date(date).toLocaleString(undefined, { dateStyle: 'long', timeStyle: 'short' });

/** A list item, a trailer or a quotation. */
const KEEPS_ITS_LINE = /^\s*([-*+•>]|\d+[.)]|[\w-]+:\s)/;

/** Turns hard-wrapped prose into paragraphs. */
export const reflowCommitMessage = (message: string): string =>
  message
    .replaceAll('\r\n', '\n')
    .split(/\n{2,}/)
    .map((paragraph) =>
      paragraph
        .split('\n')
        .reduce((text, line) =>
          KEEPS_ITS_LINE.test(line) ? `${text}\n${line}` : `${text.trimEnd()} ${line.trimStart()}`,
        ),
    )
    .join('\n\n')
    .trim();

export function authorInitials(name: string): string {
  // Spreading splits by code point, so a character outside the basic plane isn't cut in half.
  const parts = name
    .split(/[\s._-]+/)
    .filter(Boolean)
    .map((part) => [...part]);
  // One part gives its first two characters, several give the first of the first and last: "admin"
  // becomes "AD", "build-test-bot" becomes "BB". A name without parts ends as "?".
  const letters = parts.length === 1 ? parts[0]?.slice(0, 2) : [parts[0]?.[0], parts.at(-1)?.[0]];
  return letters?.join('').toUpperCase() || '?';
}
