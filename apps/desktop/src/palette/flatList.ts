import { basename, sep } from 'node:path';
import { setImmediate, setTimeout as wait } from 'node:timers/promises';
import type { FlatListEntry } from '@pelmor/contract';
import { matchesFileMask, type PathMatch, scorePathList } from '@pelmor/matching';
import { appLogger } from '../log/appLogger';
import { type PathListingSession, startPathListing } from './pathListing';

const QUICK_OPEN_LIMIT = 50;

/** Windows that search at the same time each keep their own; the oldest is given up. */
const MOST_SESSIONS = 4;
const sessions = new Map<string, PathListingSession>();

function sessionFor(root: string, sessionId?: string): PathListingSession {
  if (!sessionId) return startPathListing('__transient__', root, QUICK_OPEN_LIMIT);
  const current = sessions.get(sessionId);
  if (current?.rootDir === root) return current;
  current?.cancel();
  const session = startPathListing(sessionId, root, QUICK_OPEN_LIMIT);
  sessions.delete(sessionId);
  sessions.set(sessionId, session);
  const [oldest] = sessions.keys();
  if (sessions.size > MOST_SESSIONS && oldest) closeListing(oldest);
  return session;
}

export function closeListing(sessionId: string): void {
  sessions.get(sessionId)?.cancel();
  sessions.delete(sessionId);
}

/** Ripgrep lists files in another order each time. A project so large that listing it takes longer shows some of them. */
const PATIENCE_MS = 500;

/** The files that fit what was typed, the best first; without anything typed, the first ones by path. */
export async function flatList(
  root: string,
  sessionId?: string,
  query = '',
  currentFolder?: string,
  fileMask = '',
): Promise<FlatListEntry[]> {
  const start = Date.now();
  const session = sessionFor(root, sessionId);
  const isEnough = sessionId && !query && !fileMask;
  await (isEnough
    ? Promise.race([session.completion, wait(PATIENCE_MS).then(() => session.firstBatchReady)])
    : session.completion);
  const isWanted = matchesFileMask(fileMask);
  const allPaths = fileMask ? session.allPaths.filter((path) => isWanted(basename(path))) : session.allPaths;
  const entries = query
    ? await rank(allPaths, root, query.toLowerCase(), currentFolder)
    : takeFirst(allPaths, QUICK_OPEN_LIMIT, byLocale.compare).map((path) => ({ name: basename(path), path }));
  appLogger.debug('filesystem', 'files:flatList', {
    rootDir: root,
    sessionId,
    query,
    scanned: allPaths.length,
    returned: entries.length,
    ms: Date.now() - start,
  });
  return entries;
}

type RankedPath = PathMatch & { path: string };

/** The first of a sorted list, without sorting the thousands that nobody sees. */
function takeFirst<Item>(items: Item[], most: number, compare: (a: Item, b: Item) => number): Item[] {
  const first: Item[] = [];
  for (const item of items) {
    const last = first[most - 1];
    if (last !== undefined && compare(item, last) >= 0) continue;
    const place = first.findIndex((other) => compare(item, other) < 0);
    first.splice(place < 0 ? first.length : place, 0, item);
    first.length = Math.min(first.length, most);
  }
  return first;
}

// Made once: comparing thousands of paths without it takes most of the time.
const byLocale = new Intl.Collator();

/** Scored without a break, a large project would hold up every window. */
const SCORED_AT_ONCE = 2000;

async function rank(
  paths: string[],
  root: string,
  query: string,
  currentFolder?: string,
): Promise<FlatListEntry[]> {
  const prefix = root.endsWith(sep) ? root : root + sep;
  const toRelative = (path: string) =>
    (path.startsWith(prefix) ? path.slice(prefix.length) : path).replaceAll('\\', '/');
  const here = currentFolder === undefined ? undefined : toRelative(currentFolder);
  const ranked: RankedPath[] = [];
  for (let start = 0; start < paths.length; start += SCORED_AT_ONCE) {
    const some = paths.slice(start, start + SCORED_AT_ONCE);
    for (const [index, match] of scorePathList(query, some.map(toRelative), here).entries()) {
      if (match.score > 0) ranked.push({ ...match, path: some[index] ?? '' });
    }
    await setImmediate();
  }
  const better = (a: RankedPath, b: RankedPath) => b.score - a.score || byLocale.compare(a.path, b.path);
  return takeFirst(ranked, QUICK_OPEN_LIMIT, better).map(({ path, pathFragments, filenameFragments }) => ({
    name: basename(path),
    path,
    ...(pathFragments.length > 0 && { pathFragments }),
    ...(filenameFragments.length > 0 && { filenameFragments }),
  }));
}
