import type { IpcEvent } from '@pelmor/shell';
import { appLogger, messageOf } from '../log/appLogger';
import { getCachedIsRepo, invalidateGitCache } from './gitStatusCache';
import { resolveGitRepoPath } from './repositories';

type Action<Result> = (repository: string) => Promise<Result>;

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

/** The caches are dropped after a failure too: a pull that ends in conflicts has changed a lot. */
export async function changeRepository<Result>(
  event: IpcEvent,
  doing: string,
  change: Action<Result>,
  explicit?: string,
): Promise<Result> {
  const repository = await requireRepository(event, explicit);
  return logged(doing, change(repository)).finally(() => invalidateGitCache(repository));
}

/** Null without a repository, and when git fails. */
export async function readRepository<Result>(
  event: IpcEvent,
  doing: string,
  read: Action<Result>,
): Promise<Result | null> {
  const repository = await findRepository(event);
  return repository ? logged(doing, read(repository)).catch(() => null) : null;
}
