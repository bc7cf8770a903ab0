import { join } from 'node:path';
import { readIfThere } from '@pelmor/engine/node';
import { messageOf } from '../log/appLogger';
import { windowEventBroadcaster } from '../log/windowEventBroadcaster';
import { gitFolderOf } from './repositories';
import { git } from './runGit';

/** Git stops at these steps without a conflict. Only a terminal adds them, and there the rebase goes on. */
const STOPS_BY_ITSELF = /^[ \t]*(e|edit|b|break|x|exec|r|reword|s|squash|f|fixup)\b/m;

/** Whether a rebase, such as a pull's, waits for the commit that resolves its conflict. */
export async function isRebaseWaiting(repository: string): Promise<boolean> {
  const folder = join(await gitFolderOf(repository), 'rebase-merge');
  const steps = await Promise.all(['done', 'git-rebase-todo'].map((name) => readIfThere(join(folder, name))));
  return steps.every((lines) => lines !== null && !STOPS_BY_ITSELF.test(String(lines)));
}

/** After the commit, which stands whatever happens here. */
export async function continueRebase(repository: string): Promise<void> {
  const options = { pathPatterns: true, env: { GIT_EDITOR: 'true' } };
  await git(repository, ['rebase', '--continue'], options).catch((failure) => {
    const text = messageOf(failure);
    windowEventBroadcaster.warn({
      title: "The rebase isn't finished yet",
      description: text.includes('CONFLICT (')
        ? 'Your next commit conflicts too. Resolve it, stage the files, then commit.'
        : text,
    });
  });
}
