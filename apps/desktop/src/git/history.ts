import type { GitCommitDetails, GitLogEntry, GitLogResult } from '@pelmor/contract';
import { shorten } from '@pelmor/engine';
import { dedupeNextRun } from './dedupeInFlight';
import { gitUnasked, resolveRef } from './gitUnasked';
import { checkedArgument, linesOf } from './runGit';

const LOG_LIMIT = 10_000;
const LOG_FORMAT = ['%H', '%s', '%an', '%ai', '%D', '%P'].join('%x00');
const COMMIT_DETAILS_FORMAT = ['%H', '%an', '%ae', '%aI', '%cn', '%ce', '%cI', '%P', '%D', '%s', '%b'].join(
  '%x00',
);
/** Whatever the configuration says. */
const PLAIN = ['--decorate=short', '--encoding=UTF-8'];

const splitParents = (parents: string): string[] => parents.split(' ').filter(Boolean);

function parseLogEntry(line: string): GitLogEntry {
  const [hash = '', message = '', author = '', date = '', refs = '', parents = ''] = line.split('\0');
  return {
    hash,
    shortHash: hash.slice(0, 7),
    message: shorten(message),
    author: shorten(author),
    date,
    refs,
    parents: splitParents(parents),
  };
}

function hasParentBeforeChild(commits: GitLogEntry[]): boolean {
  const places = new Map(commits.map(({ hash }, index) => [hash, index]));
  return commits.some(({ parents }, index) =>
    parents.some((parent) => (places.get(parent) ?? index) < index),
  );
}

const readLog = dedupeNextRun(
  async (_key, repository: string, count: number): Promise<GitLogResult | null> => {
    const read = async (...order: string[]) => {
      const args = [
        'log',
        ...PLAIN,
        ...order,
        `--max-count=${count}`,
        `--format=${LOG_FORMAT}`,
        'HEAD',
        '--',
      ];
      const options = { isUnqueued: true, signal: AbortSignal.timeout(LOG_LIMIT) };
      return linesOf(await gitUnasked(repository, args, options)).map(parseLogEntry);
    };
    try {
      const byDate = await read();
      // Commits of one second may come after their parents. Sorting walks the whole history, so it is done only then.
      const all = hasParentBeforeChild(byDate) ? await read('--date-order').catch(() => byDate) : byDate;
      return { all, latest: all[0] ?? null };
    } catch (failure) {
      if (await resolveRef(repository, 'HEAD')) throw failure;
      return null;
    }
  },
);

/** Null for a repository without commits. */
export const getLog = (repository: string, count: number): Promise<GitLogResult | null> =>
  readLog(`${repository}:${count}`, repository, count);

export async function getCommitDetails(repository: string, commit: string): Promise<GitCommitDetails | null> {
  const args = ['log', ...PLAIN, '-1', `--format=${COMMIT_DETAILS_FORMAT}`, checkedArgument(commit), '--'];
  const [hash, ...fields] = (await gitUnasked(repository, args)).split('\0');
  if (!hash || fields.length < 10) return null;
  const next = () => fields.shift() ?? '';
  return {
    hash,
    shortHash: hash.slice(0, 7),
    authorName: next(),
    authorEmail: next(),
    authorDate: next(),
    committerName: next(),
    committerEmail: next(),
    committerDate: next(),
    parents: splitParents(next()),
    refs: next(),
    subject: next(),
    body: fields.join('\0').trim(),
  };
}
