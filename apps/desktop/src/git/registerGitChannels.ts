import { gitBranchChannels, gitChannels, gitRepoChannels } from '@pelmor/contract';
import type { IpcEvent } from '@pelmor/shell';
import { readWorkingTreeBlob } from '../disk/blobInfo';
import { registerChannels, registerUnavailable } from '../ipc/registerChannels';
import { appLogger, messageOf } from '../log/appLogger';
import { getAppState } from '../windows/windowManager';
import { getBranches } from './branchList';
import { getBlobAtRef } from './getBlobAtRef';
import { ensurePelmorGitignore, updateGitignore } from './gitignore';
import { getCachedIsRepo, invalidateRepoCache } from './gitStatusCache';
import {
  clearGitRepoListCache,
  getRepoRoot,
  listRepositories,
  resolveGitRepoPath,
  selectRepository,
} from './repositories';
import { checkedArgument, git } from './runGit';

const FEATURE = 'This part of git';

/** For what changes or names a repository: there must be one. */
export async function requireRepository(event: IpcEvent, explicit?: string): Promise<string> {
  const repository = await resolveGitRepoPath(event, explicit);
  if (!repository) throw new Error('No active project selected.');
  return repository;
}

export function registerGitBranchHandlers(): void {
  registerUnavailable(gitBranchChannels, FEATURE, {
    'git:getBranches': async (event) => {
      const repository = await resolveGitRepoPath(event);
      return repository ? getBranches(repository).catch(() => null) : null;
    },
    'git:updateGitignore': (_event, patterns, folder = '.') => updateGitignore(patterns, folder),
    'git:getFileBlob': async (event, ref, path, explicit) => {
      try {
        const repository = await resolveGitRepoPath(event, explicit);
        if (!repository || !(await getCachedIsRepo(repository))) return null;
        const top = (await git(repository, ['rev-parse', '--show-toplevel'])).trim();
        return ref ? await getBlobAtRef(top, ref, path) : await readWorkingTreeBlob(top, path);
      } catch (failure) {
        appLogger.warn('git', 'getFileBlob failed', { ref, filePath: path, error: messageOf(failure) });
        return null;
      }
    },
    'git:getFileAtBranch': async (event, ref, path, explicit) => {
      const repository = await requireRepository(event, explicit);
      return git(repository, ['show', `${checkedArgument(ref)}:${path.replaceAll('\\', '/')}`]).catch(
        () => null,
      );
    },
  });
}

export function registerGitHandlers(): void {
  registerUnavailable(gitChannels, FEATURE, {
    'git:getRepoRoot': (event, explicit) => getRepoRoot(event, explicit),
    'git:initialize': async (event) => {
      const project = getAppState(event).activeDirectory;
      if (!project) throw new Error('No active project selected.');
      await git(project, ['init']);
      invalidateRepoCache(project);
      clearGitRepoListCache(project);
      await ensurePelmorGitignore(project).catch((failure) =>
        appLogger.warn('git', 'The .gitignore could not be brought up to date', messageOf(failure)),
      );
      return true as const;
    },
  });
}

export function registerRepoSelectionIpc(): void {
  registerChannels(gitRepoChannels, {
    'git:listRepos': listRepositories,
    'git:selectRepo': selectRepository,
  });
}
