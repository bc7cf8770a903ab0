import { join } from 'node:path';
import { readIfThere } from '@pelmor/engine/node';
import { gitFolderOf } from './repositories';

/** Git stops at these steps without a conflict. Only a terminal adds them, and there the rebase goes on. */
const STOPS_BY_ITSELF = /^[ \t]*(e|edit|b|break|x|exec|r|reword|s|squash|f|fixup)\b/m;

/** Whether a rebase, such as a pull's, waits for the commit that resolves its conflict. */
export async function isRebaseWaiting(repository: string): Promise<boolean> {
  const folder = join(await gitFolderOf(repository), 'rebase-merge');
  const steps = await Promise.all(['done', 'git-rebase-todo'].map((name) => readIfThere(join(folder, name))));
  return steps.every((lines) => lines !== null && !STOPS_BY_ITSELF.test(String(lines)));
}
