/*
 * Stages, unstages and discards lists of paths. When git refuses a list while staging or
 * discarding, the list is split until the paths at fault stand alone, and the others are still
 * done. Refusals are collected with their reasons and thrown as one error at the end, so such an
 * error doesn't mean that nothing was changed. Discarding first sorts the paths by what git knows
 * of them, and touches files only after the user has agreed.
 */
import { unlink } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { changeGitignore, withPelmorRules } from '@pelmor/engine/node';
import { isNameTaken } from '../disk/pathExists';
import { messageOf } from '../log/appLogger';
import { reasonOf } from '../log/reasonOf';
import { type Asker, askAbout } from '../windows/askAbout';
import { finishBeforeQuitting } from '../windows/unfinishedWork';
import { gitUnasked } from './gitUnasked';
import { readStatus } from './readStatus';
import { willRebaseChange } from './rebase';
import { git } from './runGit';
import { checkoutRecordedCommit, isRepositoryInside, whyNotStaged } from './submodules';

/**
 * Limits both the reasons in one message and the paths named for each reason.
 */
const MOST_NAMED = 5;

interface Refusal {
  path: string;
  reason: string;
}

const isLocked = (failure: unknown): boolean => messageOf(failure).includes('index.lock');

/** On standard input: thousands of paths don't fit a command line. Without any, git would take all. */
async function gitOnPaths(repository: string, args: string[], paths: string[]): Promise<void> {
  if (paths.length === 0) return;
  // Paths are separated by NUL, the one character that no path can contain, so names with line
  // breaks or quotes arrive unchanged.
  await git(repository, [...args, '--pathspec-from-file=-', '--pathspec-file-nul'], {
    input: paths.join('\0'),
  });
}

function refusalOf(path: string, failure: unknown): Refusal {
  const lines = messageOf(failure).split('\n');
  // Prefers git's own error line over hints or warnings before it: `fatal: no such path` becomes
  // `no such path`.
  const reason = lines.find((line) => /^(error|fatal):/.test(line)) ?? lines[0] ?? '';
  return { path, reason: reason.replace(/^(error|fatal): |:$/g, '') };
}

/** One path that git refuses stops it for all; halving the list finds that path and does the rest. */
async function gitOnEachPath(repository: string, args: string[], paths: string[]): Promise<Refusal[]> {
  try {
    await gitOnPaths(repository, args, paths);
    return [];
  } catch (failure) {
    // A lock stops every path alike, so halving would only repeat the failure and blame each path
    // for it.
    if (isLocked(failure)) throw failure;
    if (paths.length === 1) return paths.map((path) => refusalOf(path, failure));
    // Five paths become two and three. With one bad path among eight, git runs seven times. The
    // halves run one after the other because both need the index lock.
    const half = paths.length >> 1;
    const first = await gitOnEachPath(repository, args, paths.slice(0, half));
    return [...first, ...(await gitOnEachPath(repository, args, paths.slice(half)))];
  }
}

function failNaming(verb: 'stage' | 'discard', refusals: Refusal[]): void {
  if (refusals.length === 0) return;
  const reasons = [...new Set(refusals.map(({ reason }) => reason))].slice(0, MOST_NAMED);
  const texts = reasons.map((reason) => {
    const group = refusals.filter((refusal) => refusal.reason === reason);
    const names = group.slice(0, MOST_NAMED).map(({ path }) => `"${path}"`);
    const more = group.length > MOST_NAMED ? ` and ${group.length - MOST_NAMED} more` : '';
    // Ends each reason with exactly one full stop, whether or not git wrote one.
    return `${names.join(', ')}${more}: ${reason.replace(/\.?$/, '.')}`;
  });
  throw new Error(`Couldn't ${verb} ${texts.join(' ')}`);
}

async function stageFiles(repository: string, paths: string[]): Promise<Refusal[]> {
  try {
    await gitOnPaths(repository, ['add'], paths);
    return [];
  } catch {
    // A path that is gone and that git never knew is nothing to stage, and no failure; the others are tried again.
  }
  const exists = await Promise.all(paths.map((path) => isNameTaken(join(repository, path))));
  // Lists tracked files that are missing from the disk. Their removal can be staged, so they stay
  // in the list below, while missing paths that git doesn't know drop out.
  const deleted = exists.includes(false) ? await gitUnasked(repository, ['ls-files', '-z', '--deleted']) : '';
  const isDeleted = new Set(deleted.split('\0'));
  const known = paths.filter((path, index) => exists[index] || isDeleted.has(path));
  return gitOnEachPath(repository, ['add'], known);
}

export async function stagePaths(repository: string, paths: string[]): Promise<void> {
  // Else the commit would put its rules in order without staging that, which leaves a change that nobody made. Commits that a
  // rebase has yet to apply to the file would conflict with the order.
  if (paths.includes('.gitignore') && !(await willRebaseChange(repository, '.gitignore')))
    await changeGitignore(repository, (text) => text && withPelmorRules(text)).catch(() => {});
  const isInside = await Promise.all(paths.map((path) => isRepositoryInside(repository, path)));
  const refusals: Refusal[] = [];
  for (const path of paths.filter((_, index) => isInside[index])) {
    const reason = await whyNotStaged(repository, path);
    if (reason) refusals.push({ path, reason });
  }
  const isRefused = new Set(refusals.map(({ path }) => path));
  const files = paths.filter((path) => !isRefused.has(path));
  // The files are staged before this throws, so a refused repository inside doesn't hold back the
  // rest.
  failNaming('stage', [...(await stageFiles(repository, files)), ...refusals]);
}

export async function unstagePaths(repository: string, paths: string[]): Promise<void> {
  const asked = new Set(paths);
  const { files } = await readStatus(repository);
  // For a staged rename of `a` to `b`, the status has one entry, `b` with `from` set to `a`.
  // Resetting only `b` would leave the deletion of `a` staged.
  const oldPaths = files.flatMap(({ path, index, from }) =>
    from && index === 'R' && asked.has(path) ? [from] : [],
  );
  await gitOnPaths(repository, ['reset', '--quiet'], [...paths, ...oldPaths]);
}

interface Discarding {
  tracked: string[];
  untracked: string[];
  /** Git lists one as a single untracked path; deleting it would take its whole history. */
  repositories: string[];
}

function questionOf({ tracked, untracked, repositories }: Discarding) {
  // The question is asked only when at least one path is tracked or untracked, so `only` is then a
  // real path.
  const [only = '', ...others] = [...tracked, ...untracked];
  const isSingle = others.length === 0;
  const kept = repositories.map((path) => `"${path}" is a repository of its own and stays.`);
  if (isSingle && untracked.length === 1) {
    const detail = ['This untracked file will be permanently deleted.', ...kept].join('\n');
    return { message: `Delete "${basename(only)}"?`, detail, buttons: ['Cancel', 'Delete'] };
  }
  // Two tracked files and one untracked make "3 file(s)" in the message, and the detail says that
  // one of them will be deleted.
  const deleted =
    untracked.length > 0 ? [`${untracked.length} untracked file(s) will be permanently deleted.`] : [];
  return {
    message: `Discard changes in ${isSingle ? `"${basename(only)}"` : `${others.length + 1} file(s)`}?`,
    detail: ['This action cannot be undone.', ...deleted, ...kept].join('\n'),
    buttons: ['Cancel', 'Discard'],
  };
}

async function discard(repository: string, { tracked, untracked }: Discarding): Promise<Refusal[]> {
  // First, so that nothing is deleted while the index is locked.
  const refusals = await gitOnEachPath(repository, ['restore'], tracked).catch(() => {
    // Only a lock failure gets here, as other refusals come back in the list. Throwing ends the
    // discard before any file is deleted.
    throw new Error(
      'Git index is locked. Another git process may be running. If not, remove .git/index.lock manually and try again.',
    );
  });
  // Git restores no submodule.
  for (const path of tracked) {
    if (!(await isRepositoryInside(repository, path))) continue;
    await checkoutRecordedCommit(repository, path).catch((failure) =>
      refusals.push(refusalOf(path, failure)),
    );
  }
  for (const path of untracked) {
    await unlink(join(repository, path)).catch((failure: NodeJS.ErrnoException) => {
      // A file that is already gone is what was wanted, so it is no refusal.
      if (failure.code !== 'ENOENT') refusals.push({ path, reason: reasonOf(failure) });
    });
  }
  return refusals;
}

export async function discardPaths(
  asker: Asker,
  repository: string,
  paths: string[],
): Promise<true | { canceled: true }> {
  const { files } = await readStatus(repository);
  const isUntracked = new Set(files.filter(({ index }) => index === '??').map(({ path }) => path));
  const discarding: Discarding = { tracked: [], untracked: [], repositories: [] };
  for (const path of paths) {
    // Whatever the status doesn't list as untracked counts as tracked, even a path that it doesn't
    // list at all.
    if (!isUntracked.has(path)) discarding.tracked.push(path);
    else discarding[path.endsWith('/') ? 'repositories' : 'untracked'].push(path);
  }
  const refusals = discarding.repositories.map((path) => ({
    path,
    reason: 'It is a repository of its own.',
  }));
  // With nothing but repositories there is nothing to discard, so no question is asked and the
  // refusals are thrown at once.
  if (refusals.length < paths.length) {
    const question = { type: 'warning' as const, defaultId: 1, cancelId: 0, ...questionOf(discarding) };
    // The answer is the index of the button: 1 is Discard or Delete, 0 is Cancel.
    if ((await askAbout(asker, question)) !== 1) return { canceled: true };
    const work = discard(repository, discarding);
    refusals.unshift(...(await finishBeforeQuitting(`discarding changes in ${basename(repository)}`, work)));
  }
  failNaming('discard', refusals);
  return true;
}
