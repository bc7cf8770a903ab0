import { mkdir, unlink, writeFile } from 'node:fs/promises';
import { basename, dirname, join, relative, sep } from 'node:path';
import type { PathMapping } from '@pelmor/contract';
import {
  changeGitignore,
  hasPelmorRules,
  INHERITED_DOCUMENT,
  pathInside,
  queueForFile,
  readIfThere,
  withIgnoreLines,
  withPelmorRules,
} from '@pelmor/engine/node';
import { pathExists } from '../disk/pathExists';
import { appLogger, messageOf } from '../log/appLogger';
import { windowEventBroadcaster } from '../log/windowEventBroadcaster';
import { findProjectRoot } from '../project/registerPathHandlers';
import { invalidateGitCache } from './gitStatusCache';
import { gitUnasked, gitUnaskedBytes, resolveRef } from './gitUnasked';
import { isRebaseWaiting } from './rebase';

const INHERITED_DOCUMENTS = `:(glob)**/${INHERITED_DOCUMENT}`;
const PUBLIC_FILE = /^env(-[^/]+)?-public\.yaml$/;

/** Keeps private data out of the repository, and what is meant to be shared in it. */
export async function ensurePelmorGitignore(folder: string): Promise<void> {
  // Where they hold, lines that moved would stand in somebody's next commit.
  await changeGitignore(folder, (text) => (hasPelmorRules(text ?? '') ? text : withPelmorRules(text ?? '')));
  await untrackPelmorIgnoredFiles(folder);
}

export async function untrackPelmorIgnoredFiles(folder: string): Promise<void> {
  try {
    const args = ['ls-files', '-z', '--', ':(glob)**/.pelmor/**'];
    const listed = await gitUnasked(folder, args, { pathPatterns: true });
    const files = listed.split('\0').filter((file) => file && !PUBLIC_FILE.test(basename(file)));
    if (files.length === 0) return;
    // `git rm` takes no list in a folder inside a repository.
    await gitUnasked(folder, ['update-index', '--force-remove', '-z', '--stdin'], {
      input: files.map((file) => `${file}\0`).join(''),
    });
    invalidateGitCache(folder);
    appLogger.info('git', `ensurePelmorGitignore: untracked ${files.length} ignored .pelmor file(s)`, {
      rootDir: folder,
      files,
    });
  } catch {
    // Not a repository: nothing is tracked.
  }
}

/**
 * On a branch without our rules, "Stage all" takes one's own inherited documents along. A new one is shared only by a line such
 * as `!.pelmor-inherited.pelm`; one whose text a branch has comes with a merge.
 */
export async function unstagePrivateDocuments(repository: string): Promise<void> {
  // Beside a deleted one, git would take one's own for the same document, renamed.
  const isNew = ['--diff-filter=A', '--find-renames=100%'];
  const args = ['diff', '--cached', '--name-only', ...isNew, '-z', '--', INHERITED_DOCUMENTS];
  const added = await gitUnasked(repository, args, { pathPatterns: true });
  for (const path of added.split('\0').filter(Boolean)) {
    const question = ['check-ignore', '--no-index', '-v', '--', path];
    const rule = await gitUnasked(repository, question, { pathPatterns: true }).catch(() => '');
    const text = await resolveRef(repository, `:${path}`);
    const known = ['log', '-1', '--format=%h', '--branches', '--remotes', `--find-object=${text}`];
    if (/^[^\t]*:\d+:!/.test(rule) || (await gitUnasked(repository, [...known, '--', path]))) continue;
    await gitUnasked(repository, ['update-index', '--force-remove', '--', path]);
    windowEventBroadcaster.warn({
      title: `${path} stays out of the commit`,
      description: `It may hold passwords. To share it, write !/${path} at the end of the .gitignore.`,
      duration: 15_000,
    });
  }
}

const exceptionFor = (folder: string, path: string): string => {
  const place = Buffer.from(relative(folder, path).replaceAll(sep, '/')).toString('latin1');
  return `!/${place.replace(/[*?[\\]/g, '\\$&')}`;
};

/**
 * A line such as `!/api/.pelmor-inherited.pelm` goes along when the folder or the document is moved: our rules would cover
 * the new place, and the next commit would delete the shared document for everybody.
 */
export async function moveExceptions(moves: PathMapping[], files: PathMapping[]): Promise<void> {
  const repositories = new Set<string | null>();
  for (const move of moves) repositories.add(await moveExceptionsOf(move));
  for (const repository of repositories) if (repository) await shareMoved(repository, files);
}

/** Gives the repository that the moved one was in. */
async function moveExceptionsOf({ oldPath, newPath }: PathMapping): Promise<string | null> {
  for (let folder = dirname(oldPath); ; folder = dirname(folder)) {
    const [before, after] = [exceptionFor(folder, oldPath), exceptionFor(folder, newPath)];
    const follow = (line: string) => {
      // Git reads `!api/x` as `!/api/x`, but `!x` for every folder.
      const exception = line.replace(/^!(?=[^/]+\/)/, '!/');
      return `${exception.trimEnd()}/`.startsWith(`${before}/`) && line.trim().endsWith(INHERITED_DOCUMENT)
        ? after + exception.slice(before.length)
        : line;
    };
    if (pathInside(folder, newPath))
      await changeGitignore(folder, (text) => text?.split('\n').map(follow).join('\n') ?? null);
    if (await pathExists(join(folder, '.git'))) return folder;
    if (folder === dirname(folder)) return null;
  }
}

/** What the next commit would delete gets such a line, where our rule hides its new place. */
async function shareMoved(repository: string, files: PathMapping[]): Promise<void> {
  const documents = files.filter(({ newPath }) => basename(newPath) === INHERITED_DOCUMENT);
  if (documents.length === 0) return;
  const changes = ['diff', '--name-only', '--no-renames', '--diff-filter=D', '-z', 'HEAD', '--'];
  const listed = await gitUnasked(repository, [...changes, INHERITED_DOCUMENTS], { pathPatterns: true });
  const deleted = listed.split('\0').map((path) => join(repository, path));
  const moved = documents.filter(({ oldPath }) => deleted.includes(oldPath));
  const question = ['check-ignore', '-v', '-z', '--stdin'];
  const input = moved.map(({ newPath }) => `${newPath}\0`).join('');
  // It fails where nothing is hidden.
  const hidden = await gitUnasked(repository, question, { pathPatterns: true, input }).catch(() => '');
  for (const [, file = '', rule, path = ''] of hidden.matchAll(/([^\0]*)\0\d+\0([^\0]*)\0([^\0]*)\0/g)) {
    if (rule !== INHERITED_DOCUMENT) continue;
    const folder = dirname(join(repository, file));
    await changeGitignore(folder, (text) => text && withIgnoreLines(text, [exceptionFor(folder, path)]));
  }
}

/** Adds the patterns that are missing to an existing `.gitignore`, before our own block. */
export async function updateGitignore(patterns: string | string[], folder: string): Promise<void> {
  try {
    await changeGitignore(folder, (text) => {
      if (text === null) return null;
      const present = new Set(text.split(/\r?\n/).map((line) => line.trim().replace(/^\//, '')));
      const missing = [patterns]
        .flat()
        .map((pattern) => Buffer.from(pattern).toString('latin1'))
        .filter((pattern) => !/[\r\n]/.test(pattern) && !present.has(pattern.replace(/^\//, '')));
      if (missing.length === 0) return null;
      return withIgnoreLines(text, missing);
    });
  } catch (failure) {
    console.error('Error updating .gitignore:', messageOf(failure));
  }
}

const warnedOf = new Set<string>();

/** For what goes on whether the rules could be written or not. The user hears of it once for each folder. */
export const tryEnsurePelmorGitignore = (folder: string): Promise<void> =>
  ensurePelmorGitignore(folder).catch((failure) => {
    appLogger.warn('git', 'The .gitignore could not be brought up to date', messageOf(failure));
    if (warnedOf.has(folder)) return;
    warnedOf.add(folder);
    windowEventBroadcaster.warn({
      title: 'Private variables may not be ignored by git',
      description: messageOf(failure),
    });
  });

/** While a rebase waits, a changed file would keep it from going on. */
export async function ensurePelmorGitignoreAfterRebase(repository: string): Promise<void> {
  if (!(await isRebaseWaiting(repository))) await tryEnsurePelmorGitignore(repository);
}

/** The last is said by a rebase that doesn't go on over a changed file. */
const IS_IN_THE_WAY =
  /would be overwritten by|(unstaged|uncommitted) changes|You must edit all merge conflicts/;

/** Whether it did: it leaves alone a file that differs from the last commit by more than our rules. */
function takeBackPelmorRules(repository: string): Promise<boolean> {
  const path = join(repository, '.gitignore');
  const comparable = (text: string) => text.replaceAll('\r\n', '\n');
  return queueForFile(path, async () => {
    const text = (await readIfThere(path))?.toString('latin1');
    const committed = await gitUnaskedBytes(repository, ['cat-file', 'blob', 'HEAD:.gitignore']).then(
      (bytes) => bytes.toString('latin1'),
      () => null,
    );
    if (text === undefined || text === committed) return false;
    if (comparable(text) !== comparable(withPelmorRules(committed ?? ''))) return false;
    const takeBack =
      committed === null
        ? ['rm', '--cached', '--force', '--ignore-unmatch', '-q']
        : ['restore', '--source=HEAD', '--staged', '--worktree'];
    await gitUnasked(repository, [...takeBack, '--', '.gitignore']);
    if (committed === null) await unlink(path);
    return true;
  });
}

/** Git replaces ignored files without a word, as when a colleague begins to share a folder's inherited document. */
async function keepReplaced(repository: string, change: () => Promise<void>): Promise<void> {
  const files = [INHERITED_DOCUMENTS, ':(glob)**/.pelmor/env*.yaml'];
  const list = (...options: string[]) =>
    gitUnasked(repository, ['ls-files', '-z', ...options, '--', ...files], { pathPatterns: true }).then(
      (output) => output.split('\0').filter((path) => /[^/]$/.test(path)),
      () => [],
    );
  const read = (path: string) => readIfThere(join(repository, path)).catch(() => null);
  const ignored = await list('--others', '--ignored', '--exclude-standard', '--directory');
  const own = await Promise.all(ignored.map(async (path) => [path, await read(path)] as const));
  await change().finally(async () => {
    const tracked = own.length > 0 ? await list() : [];
    for (const [path, text] of own) {
      if (!text || !tracked.includes(path) || (await read(path))?.equals(text)) continue;
      const source = join(repository, path);
      // Under another name, runs and agents would take it for a document to send.
      const kept = join((await findProjectRoot(source)) ?? repository, '.pelmor', `${Date.now()}`, path);
      await mkdir(dirname(kept), { recursive: true });
      await writeFile(kept, text);
      windowEventBroadcaster.warn({
        title: `Your own ${path} has been replaced`,
        description: `It is shared through git now. Your text is kept in ${kept}.`,
        duration: 30_000,
      });
    }
  });
}

/** For a pull, a rebase or a switch, which git refuses while our own uncommitted rules are in its way. */
export const withoutPelmorRules = (repository: string, change: () => Promise<unknown>): Promise<void> =>
  keepReplaced(repository, () => tryWithoutPelmorRules(repository, change, 5));

async function tryWithoutPelmorRules(
  repository: string,
  change: () => Promise<unknown>,
  attempts: number,
): Promise<void> {
  try {
    await change();
  } catch (failure) {
    const isInTheWay = attempts > 1 && IS_IN_THE_WAY.test(messageOf(failure));
    if (!isInTheWay || !(await takeBackPelmorRules(repository))) throw failure;
    // A request that is recorded meanwhile writes the rules again.
    await tryWithoutPelmorRules(repository, change, attempts - 1).finally(() =>
      ensurePelmorGitignoreAfterRebase(repository),
    );
  }
}
