import { join } from 'node:path';
import type { GitStatusSummary } from '@pelmor/contract';
import { readIfThere } from '@pelmor/engine/node';
import { gitFolderOf } from './gitFolderOf';
import { gitUnasked } from './gitUnasked';
import { checkedArgument } from './runGit';

/** Git stops at these steps without a conflict. Only a terminal adds them, and there the rebase goes on. */
const STOPS_BY_ITSELF = /^[ \t]*(e|edit|b|break|x|exec|r|reword|s|squash|f|fixup)\b/m;

/** Whether a rebase, such as a pull's, waits for the commit that resolves its conflict. */
export async function isRebaseWaiting(repository: string): Promise<boolean> {
  const folder = join(await gitFolderOf(repository), 'rebase-merge');
  const steps = await Promise.all(['done', 'git-rebase-todo'].map((name) => readIfThere(join(folder, name))));
  return steps.every((lines) => lines !== null && !STOPS_BY_ITSELF.test(String(lines)));
}

/** Whether a waiting rebase has yet to apply a commit that changes this file. */
export async function willRebaseChange(repository: string, file: string): Promise<boolean> {
  if (!(await isRebaseWaiting(repository))) return false;
  const folder = join(await gitFolderOf(repository), 'rebase-merge');
  const [stopped, last] = await Promise.all(
    ['stopped-sha', 'orig-head'].map((name) => textOf(join(folder, name))),
  );
  return (await gitUnasked(repository, ['rev-list', '-1', `${stopped}..${last}`, '--', file])) !== '';
}

const textOf = async (path: string): Promise<string> => String((await readIfThere(path)) ?? '').trim();

/** The message with which git would open an editor, so that a merge or rebase keeps what was written before. */
export async function readPreparedCommit(repository: string): Promise<GitStatusSummary['prepared']> {
  const folder = await gitFolderOf(repository);
  const isRebasing = await isRebaseWaiting(repository);
  const [id, message] = await Promise.all(
    (isRebasing ? ['rebase-merge/stopped-sha', 'rebase-merge/message'] : ['MERGE_HEAD', 'MERGE_MSG']).map(
      (name) => textOf(join(folder, name)),
    ),
  );
  if (!id) return null;
  // Git lists the conflicts as a comment, which only its editor takes out.
  return { id, message: message?.replace(/\s*^\S Conflicts:\n[\s\S]*/m, '') ?? '' };
}

/** The author and date of the commit on which a rebase waits: a plain `git commit` would put the user's in their place. */
export async function readWaitingAuthor(repository: string): Promise<NodeJS.ProcessEnv> {
  const id = (await readPreparedCommit(repository))?.id;
  if (!id) return {};
  const args = ['log', '-1', '--encoding=UTF-8', '--date=raw', '--format=%an%n%ae%n%ad', checkedArgument(id)];
  const [name, email, date] = (await gitUnasked(repository, [...args, '--'])).split('\n');
  return { GIT_AUTHOR_NAME: name, GIT_AUTHOR_EMAIL: email, GIT_AUTHOR_DATE: date };
}
