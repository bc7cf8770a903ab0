import { basename } from 'node:path';
import { changeGitignore, withIgnoreLines, withPelmorRules } from '@pelmor/engine/node';
import { appLogger, messageOf } from '../log/appLogger';
import { windowEventBroadcaster } from '../log/windowEventBroadcaster';
import { invalidateGitCache } from './gitStatusCache';
import { gitUnasked } from './gitUnasked';

const PUBLIC_FILE = /^env(-[^/]+)?-public\.yaml$/;

/** Keeps private data out of the repository, and what is meant to be shared in it. */
export async function ensurePelmorGitignore(folder: string): Promise<void> {
  await changeGitignore(folder, (text) => withPelmorRules(text ?? ''));
  await untrackPelmorIgnoredFiles(folder);
}

async function untrackPelmorIgnoredFiles(folder: string): Promise<void> {
  try {
    const patterns = [':(glob)**/.pelmor/**', ':(glob)**/.pelmor-inherited.pelm'];
    const listed = await gitUnasked(folder, ['ls-files', '-z', '--', ...patterns], { pathPatterns: true });
    const files = listed.split('\0').filter((file) => file && !PUBLIC_FILE.test(basename(file)));
    if (files.length === 0) return;
    await gitUnasked(folder, ['rm', '--cached', '-q', '--pathspec-from-file=-', '--pathspec-file-nul'], {
      input: files.join('\0'),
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
