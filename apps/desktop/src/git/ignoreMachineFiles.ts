import { mkdir } from 'node:fs/promises';
import { basename, dirname, join, resolve } from 'node:path';
import { changeGitignore, TEMPORARY_FILES, withIgnoreLines, withMachineRules } from '@pelmor/engine/node';
import { appLogger, messageOf } from '../log/appLogger';
import { tryEnsurePelmorGitignore } from './gitignore';
import { gitUnasked } from './gitUnasked';
import { GitError, linesOf } from './runGit';

const CAPTURED = '.pelmor/.process.env.json';
const TEMPORARY = TEMPORARY_FILES.replace('*', '0');

/** Which of the two the rules cover. Without `--no-index`, none that git tracks already. */
async function readIgnored(folder: string, ...options: string[]): Promise<string[]> {
  const args = ['check-ignore', ...options, '--', CAPTURED, TEMPORARY];
  const listed = await gitUnasked(folder, args, { pathPatterns: true }).catch((failure) => {
    if (failure instanceof GitError && failure.exitCode === 1) return '';
    throw failure;
  });
  return linesOf(listed);
}

/**
 * Keeps out of commits what only this machine has, wherever in a repository the folder lies. The rules stand in the
 * clone's own list: a change of branch doesn't take them away, and nobody finds a changed `.gitignore`.
 */
export async function ignoreMachineFiles(folder: string): Promise<void> {
  try {
    if ((await readIgnored(folder, '--no-index')).length === 2) return;
    const gitFolder = resolve(folder, (await gitUnasked(folder, ['rev-parse', '--git-common-dir'])).trim());
    await mkdir(join(gitFolder, 'info'), { recursive: true });
    const write = changeGitignore(gitFolder, (text) => withMachineRules(text ?? ''), 'info/exclude');
    await write.catch((failure) => appLogger.warn('git', 'info/exclude was left alone', messageOf(failure)));
    // A `.gitignore` is stronger, and one with "!.*" takes them in again.
    if ((await readIgnored(folder, '--no-index')).includes(TEMPORARY)) return;
    await changeGitignore(folder, (text) => withIgnoreLines(text ?? '', [TEMPORARY_FILES]));
  } catch (failure) {
    appLogger.debug('git', 'No rules for temporary files', { folder, reason: messageOf(failure) });
  }
}

const ignoredProjects = new Set<string>();

const isInRepository = (folder: string): Promise<boolean> =>
  gitUnasked(folder, ['rev-parse', '--git-dir']).then(
    () => true,
    () => false,
  );

/** To be awaited before captured tokens are written. */
export async function ignoreCapturedValues(project: string): Promise<void> {
  if (ignoredProjects.has(project)) return;
  const isIgnored = () =>
    readIgnored(project).then(
      (ignored) => ignored.includes(CAPTURED),
      () => false,
    );
  if (!(await isIgnored())) {
    await ignoreMachineFiles(project);
    if (await isInRepository(project)) {
      if (!(await isIgnored())) await tryEnsurePelmorGitignore(project);
    } else {
      // The folder may come to lie in a repository, but a new file in plain sight would be one that nobody asked for.
      const rules = `.gitignore\n${basename(CAPTURED)}\n`;
      const write = changeGitignore(project, (text) => text ?? rules, join(dirname(CAPTURED), '.gitignore'));
      await write.catch((failure) =>
        appLogger.debug('git', 'No rules for captured values', messageOf(failure)),
      );
    }
  }
  ignoredProjects.add(project);
}
