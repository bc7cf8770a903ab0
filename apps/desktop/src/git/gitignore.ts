import { basename, join } from 'node:path';
import { queueForFile, refuseLinkOut, writeFileAtomic } from '@pelmor/engine/node';
import { utf16Of } from '../disk/decodeText';
import { readIfThere } from '../disk/readFiles';
import { appLogger, messageOf } from '../log/appLogger';
import { invalidateGitCache } from './gitStatusCache';
import { gitUnasked } from './gitUnasked';

const HEADER = '# Pelmor';
/** In this order: git takes the last rule that fits, so the exceptions must follow what they except. */
const RULES = [
  '**/.pelmor/*',
  '!**/.pelmor/env-public.yaml',
  '!**/.pelmor/env-*-public.yaml',
  '.pelmor-inherited.pelm',
];
const EARLIER_FORMS = ['.pelmor/', '.pelmor/*', '!.pelmor/env-public.yaml', '!.pelmor/env-*-public.yaml'];
const OURS = new Set([HEADER, ...RULES, ...EARLIER_FORMS]);
const PUBLIC_FILE = /^env(-[^/]+)?-public\.yaml$/;

/** The user's rules as they are, then ours as one block. */
export function withPelmorRules(text: string): string {
  const lineEnd = text.includes('\r\n') ? '\r\n' : '\n';
  const lines = text.split(/\r?\n/);
  const block = [HEADER, ...RULES];
  const trimmed = lines.map((line) => line.trim());
  const start = trimmed.lastIndexOf(HEADER);
  const after = trimmed.slice(start).filter(Boolean);
  const hasBlock = start >= 0 && after.join('\n') === block.join('\n');
  if (hasBlock && !trimmed.slice(0, start).some((line) => OURS.has(line))) return text;

  const own = lines.filter((_, index) => !OURS.has(trimmed[index] ?? ''));
  while (own.length > 0 && !own.at(-1)?.trim()) own.pop();
  return [...own, ...(own.length > 0 ? [''] : []), ...block, ''].join(lineEnd);
}

/** One character for each byte, as git reads it: the user's lines keep their bytes, whatever their encoding. */
async function readGitignore(path: string): Promise<string | null> {
  const bytes = await readIfThere(path);
  if (bytes && utf16Of(bytes)) throw new Error(`${path} is UTF-16 text, which git can't read.`);
  return bytes?.toString('latin1') ?? null;
}

/** Changes a `.gitignore`. One that can't be read is left alone: only a missing one is empty. */
const changeGitignore = (folder: string, change: (text: string | null) => string | null): Promise<void> => {
  const path = join(folder, '.gitignore');
  return queueForFile(path, async () => {
    let now = await readGitignore(path);
    for (;;) {
      const before = now;
      const after = change(before);
      if (after === null || after === before) return;
      await refuseLinkOut(folder, path);
      const beforeReplace = async () => {
        now = await readGitignore(path);
        if (now !== before) throw new Error(`${path} was changed meanwhile.`);
      };
      try {
        await writeFileAtomic(path, Buffer.from(after, 'latin1'), { beforeReplace });
        return;
      } catch (failure) {
        // What the user saved meanwhile gets the rules instead.
        if (now === before) throw failure;
      }
    }
  });
};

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
      const separator = text === '' || text.endsWith('\n') ? '' : '\n';
      const added = `${text}${separator}${missing.join('\n')}\n`;
      return text.includes(RULES[0] ?? '') ? withPelmorRules(added) : added;
    });
  } catch (failure) {
    console.error('Error updating .gitignore:', messageOf(failure));
  }
}

/** For what goes on whether the rules could be written or not. */
export const tryEnsurePelmorGitignore = (folder: string): Promise<void> =>
  ensurePelmorGitignore(folder).catch((failure) => {
    appLogger.warn('git', 'The .gitignore could not be brought up to date', messageOf(failure));
  });
