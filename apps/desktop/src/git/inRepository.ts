import { basename } from 'node:path';
import { enqueue } from '@pelmor/contract';
import type { IpcEvent } from '@pelmor/shell';
import { appLogger, messageOf } from '../log/appLogger';
import { projectOf } from '../windows/projectOf';
import { finishBeforeQuitting } from '../windows/unfinishedWork';
import { getCachedIsRepo, invalidateGitCache } from './gitStatusCache';
import { resolveGitRepoPath } from './repositories';

type Action<Result> = (repository: string) => Promise<Result>;
/** `passOn` lets the next change begin before this one ends: its server may never answer. */
type Change<Result> = (repository: string, passOn: () => void) => Promise<Result>;

/** For what changes or names a repository: there must be one. */
export async function requireRepository(event: IpcEvent, explicit?: string): Promise<string> {
  const repository = await resolveGitRepoPath(event, explicit);
  if (!repository) throw new Error('No active project selected.');
  // In a plain folder, git would take the repository around it.
  if (!(await getCachedIsRepo(repository))) throw new Error('Not a git repository');
  return repository;
}

/** Null without a project, and when its folder is no repository. */
export async function findRepository(event: IpcEvent): Promise<string | null> {
  const repository = await resolveGitRepoPath(event);
  return repository && (await getCachedIsRepo(repository)) ? repository : null;
}

/** Logs a failure and passes it on. `doing` ends the sentence "Error …". */
export const logged = <Result>(doing: string, work: Promise<Result>): Promise<Result> =>
  work.catch((failure) => {
    appLogger.warn('git', `Error ${doing}:`, messageOf(failure));
    throw failure;
  });

/**
 * In the order in which the user asked, or a commit whose files are still being staged would go to the branch that he
 * switches to after it. The caches are dropped after a failure too: a pull that ends in conflicts has changed a lot.
 */
export async function changeInTurn<Result>(
  event: IpcEvent,
  doing: string,
  change: Change<Result>,
  explicit?: string,
): Promise<Result> {
  const run = async (passOn: () => void): Promise<Result> => {
    const repository = await requireRepository(event, explicit);
    return logged(doing, change(repository, passOn)).finally(() => invalidateGitCache(repository));
  };
  return new Promise((resolve, reject) => {
    void enqueue(`git ${nameOf(event, explicit)}`, () => {
      return new Promise<void>((passOn) => run(passOn).then(resolve, reject).finally(passOn));
    });
  });
}

/** Known at once: while the folder is looked up, a later change could overtake this one. */
const nameOf = (event: IpcEvent, explicit?: string): string =>
  explicit ?? event.scope?.repository ?? projectOf(event) ?? '';

/** Quitting waits for all of it, also for its turn. What asks a question waits for the user himself: `changeInTurn`. */
export const changeRepository: typeof changeInTurn = async (event, doing, change, explicit) =>
  finishBeforeQuitting(
    `${doing} in ${basename(nameOf(event, explicit))}`,
    changeInTurn(event, doing, change, explicit),
  );

/** Null without a repository, and when git fails. */
export async function readRepository<Result>(
  event: IpcEvent,
  doing: string,
  read: Action<Result>,
): Promise<Result | null> {
  const repository = await findRepository(event);
  return repository ? logged(doing, read(repository)).catch(() => null) : null;
}
