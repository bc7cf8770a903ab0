import type { GitStashEntry } from '@pelmor/contract';
import { messageOf } from '../log/appLogger';
import { windowEventBroadcaster } from '../log/windowEventBroadcaster';
import { dedupeNextRun } from './dedupeInFlight';
import {
  ensurePelmorGitignoreAfterRebase,
  tryEnsurePelmorGitignore,
  unstagePrivateDocuments,
  untrackPelmorIgnoredFiles,
  withoutPelmorRules,
} from './gitignore';
import { gitUnasked, resolveRef } from './gitUnasked';
import { withMergeDriver } from './mergeDriver';
import { isRebaseWaiting, readPreparedCommit, readWaitingAuthor } from './rebase';
import { refuseOtherBranch } from './remotes';
import { git, linesOf } from './runGit';
import { stagePaths } from './staging';
import { pullEnded } from './transfer';

async function countStaged(repository: string): Promise<number> {
  const listed = await gitUnasked(repository, ['diff', '--cached', '--name-only', '-z']);
  return listed.split('\0').length - 1;
}

/** After the commit, which stands whatever happens here. */
async function continueRebase(repository: string): Promise<void> {
  const run = (env: NodeJS.ProcessEnv) =>
    git(repository, ['rebase', '--continue'], { pathPatterns: true, env: { GIT_EDITOR: 'true', ...env } });
  await withMergeDriver(repository, (env) => withoutPelmorRules(repository, () => run(env))).catch(
    (failure) => {
      const text = messageOf(failure);
      windowEventBroadcaster.warn({
        title: "The rebase isn't finished yet",
        description: text.includes('CONFLICT (')
          ? 'Your next commit conflicts too. Resolve it, stage the files, then commit.'
          : text,
      });
    },
  );
}

export async function commitStaged(repository: string, message: string): Promise<{ files: number }> {
  const isRebasing = await isRebaseWaiting(repository);
  // Git would run the user's hooks before it says so.
  if (!isRebasing && !(await readPreparedCommit(repository)) && !(await countStaged(repository)))
    throw Object.assign(new Error('nothing to commit'), { code: 'NOTHING_STAGED' });
  // What was staged in a terminal is put in order, too, so that no later commit holds it.
  const ignoreFile = await gitUnasked(repository, ['status', '--porcelain=2', '--', '.gitignore']);
  if (/^1 [AM]\. /.test(ignoreFile)) await stagePaths(repository, ['.gitignore']);
  // A rebase doesn't go on over changes that aren't staged.
  await (isRebasing ? untrackPelmorIgnoredFiles(repository) : tryEnsurePelmorGitignore(repository));
  await unstagePrivateDocuments(repository);
  // A conflict that was resolved wholly to the other side leaves a rebase nothing to commit.
  const files = await countStaged(repository);
  if (!isRebasing || files > 0) {
    const env = isRebasing ? await readWaitingAuthor(repository) : {};
    await git(repository, ['commit', '--file=-'], { input: message, pathPatterns: true, env });
  }
  if (isRebasing) {
    await continueRebase(repository);
    await ensurePelmorGitignoreAfterRebase(repository);
  }
  return { files };
}

/** `hash` and `branch` are what showed when the user asked: a pull or a switch may have come before. */
export async function undoLastCommit(
  repository: string,
  hash: string,
  branch?: string | null,
): Promise<string> {
  await pullEnded(repository);
  await refuseOtherBranch(repository, branch);
  if ((await resolveRef(repository, 'HEAD')) !== hash)
    throw new Error('The last commit is no longer the one that the window showed. Nothing was undone.');
  const message = await gitUnasked(repository, ['log', '-1', '--encoding=UTF-8', '--format=%B', hash, '--']);
  await git(repository, ['reset', '--soft', 'HEAD~1'], { pathPatterns: true });
  return message.trim();
}

export async function stashChanges(repository: string, message?: string): Promise<void> {
  const output = await git(repository, ['stash', 'push', ...(message ? ['-m', message] : [])], {
    pathPatterns: true,
  });
  // Git counts that as a success.
  if (output.startsWith('No local changes to save')) throw new Error(output.trim());
}

export async function popStash(repository: string, hash: string): Promise<void> {
  const index = (await readStashes(repository)).find((stash) => stash.hash === hash)?.index;
  if (index === undefined) throw new Error('This stash is gone: it was popped or dropped meanwhile.');
  await withMergeDriver(repository, (env) =>
    git(repository, ['stash', 'pop', `stash@{${index}}`], { pathPatterns: true, env }),
  );
}

async function readStashes(repository: string): Promise<GitStashEntry[]> {
  const output = await gitUnasked(repository, ['stash', 'list', '--format=%H%x00%gd%x00%s%x00%cr']);
  return linesOf(output).map((line, index) => {
    const [hash = '', ref = '', message = '', date = ''] = line.split('\0');
    return { hash, index, ref, message: message.trim(), date };
  });
}

export const listStashes = dedupeNextRun(readStashes);
