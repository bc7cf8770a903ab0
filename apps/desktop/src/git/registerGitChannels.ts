import { type GitBranchList, gitBranchChannels, gitChannels, gitRepoChannels } from '@pelmor/contract';
import type { IpcEvent } from '@pelmor/shell';
import { registerChannels } from '../ipc/registerChannels';
import { appLogger, messageOf } from '../log/appLogger';
import { askerOf } from '../windows/askAbout';
import { projectOf } from '../windows/projectOf';
import { resolveAuthorAvatar } from './authorAvatar';
import { getBranches } from './branchList';
import { checkoutBranch, createBranch } from './checkout';
import { cloneRepository } from './cloneRepository';
import { commitStaged, listStashes, popStash, stashChanges, undoLastCommit } from './commits';
import {
  getConflicts,
  isInConflict,
  readConflictedText,
  resolveBinaryConflict,
  resolveConflict,
  saveResolvedFile,
} from './conflicts';
import { diffBranches, diffFile, getCommitFiles } from './diffs';
import { findRef } from './findRef';
import { getBlobAtRef } from './getBlobAtRef';
import { tryEnsurePelmorGitignore, updateGitignore } from './gitignore';
import { invalidateRepoCache } from './gitStatusCache';
import { gitUnasked } from './gitUnasked';
import { getCommitDetails, getLog } from './history';
import {
  changeInTurn,
  changeRepository,
  findRepository,
  logged,
  readRepository,
  requireRepository,
} from './inRepository';
import { addOrigin, getOriginUrl, getRemoteUrl, removeOrigin, setOriginUrl } from './remotes';
import {
  clearGitRepoListCache,
  getRepoRoot,
  listRepositories,
  resolveGitRepoPath,
  selectRepository,
} from './repositories';
import { checkedArgument, git } from './runGit';
import { discardPaths, stagePaths, unstagePaths } from './staging';
import { getStatusSummary } from './statusSummary';
import { readWorkingTreeEntry } from './submodules';
import { fetchAutomatically, fetchRemotes, pullBranch, pushBranch } from './transfer';

type Change = (repository: string, passOn: () => void) => Promise<unknown>;

const change = (event: IpcEvent, doing: string, action: Change): Promise<true> =>
  changeRepository(event, doing, action).then(() => true);

async function changeBranch(event: IpcEvent, doing: string, action: Change): Promise<GitBranchList> {
  await changeRepository(event, doing, action);
  const list = await getBranches(await requireRepository(event));
  if (!list) throw new Error('Not a git repository');
  return list;
}

/** Answered from the very start, before calls are timed. */
export function registerGitBranchHandlers(): void {
  registerChannels(gitBranchChannels, {
    'git:getBranches': (event) => readRepository(event, 'getting branches', getBranches),
    'git:checkout': (event, branch) =>
      changeBranch(event, 'switching branch', async (path) => {
        await checkoutBranch(path, branch);
        if (!event.page.isDestroyed()) event.page.send('git:changed', { path });
      }),
    'git:createBranch': (event, name) =>
      changeBranch(event, 'creating branch', (repository) => createBranch(repository, name)),
    'git:createBranchFrom': (event, name, source) =>
      changeBranch(event, 'creating branch', (repository) => createBranch(repository, name, source)),
    'git:updateGitignore': (_event, patterns, folder = '.') => updateGitignore(patterns, folder),
    'git:diffBranches': async (event, base, compare, explicit) =>
      logged(
        'getting diff between branches',
        diffBranches(await requireRepository(event, explicit), base, compare),
      ),
    'git:diffFile': async (event, base, compare, file, explicit) =>
      logged('getting file diff', diffFile(await requireRepository(event, explicit), base, compare, file)),
    'git:getFileBlob': async (event, ref, path, explicit) => {
      try {
        const top = await getRepoRoot(event, explicit);
        if (!top) return null;
        return ref
          ? await getBlobAtRef(top, await findRef(top, ref), path)
          : await readWorkingTreeEntry(top, path);
      } catch (failure) {
        appLogger.warn('git', 'getFileBlob failed', { ref, filePath: path, error: messageOf(failure) });
        return null;
      }
    },
    'git:getFileAtBranch': async (event, ref, path, explicit) => {
      const repository = await requireRepository(event, explicit);
      const object = `${await findRef(repository, checkedArgument(ref))}:${path.replaceAll('\\', '/')}`;
      return gitUnasked(repository, ['cat-file', 'blob', object]).catch(() => null);
    },
  });
}

async function initializeRepository(event: IpcEvent): Promise<true> {
  const project = projectOf(event);
  if (!project) throw new Error('No active project selected.');
  await logged('initializing git repository', git(project, ['init', '--quiet']));
  invalidateRepoCache(project);
  clearGitRepoListCache(project);
  await tryEnsurePelmorGitignore(project);
  return true;
}

export function registerGitHandlers(): void {
  registerChannels(gitChannels, {
    'git:getRepoRoot': (event, explicit) => getRepoRoot(event, explicit),
    'git:initialize': initializeRepository,
    'git:clone': (event, url, options) => cloneRepository(event, url, options ?? {}),

    'git:getStatus': async (event) => {
      const folder = await resolveGitRepoPath(event);
      return folder ? logged('getting git status', getStatusSummary(folder)) : null;
    },
    'git:stage': (event, paths) =>
      change(event, 'staging files', (repository) => stagePaths(repository, paths)),
    'git:unstage': (event, paths) =>
      change(event, 'unstaging files', (repository) => unstagePaths(repository, paths)),
    'git:discard': (event, paths) =>
      changeInTurn(event, 'discarding changes', (repository) =>
        discardPaths(askerOf(event), repository, paths),
      ),
    'git:commit': (event, message) =>
      changeRepository(event, 'committing changes', (repository) => commitStaged(repository, message)),
    'git:uncommit': (event, hash) =>
      changeRepository(event, 'undoing the last commit', (repository) =>
        undoLastCommit(repository, hash, event.scope.branch),
      ),
    'git:stash': (event, message) =>
      change(event, 'stashing changes', (repository) => stashChanges(repository, message)),
    'git:stashList': async (event) => (await readRepository(event, 'listing stashes', listStashes)) ?? [],
    'git:stashPop': (event, hash) =>
      change(event, 'popping a stash', (repository) => popStash(repository, hash)),

    'git:getConflicts': async (event) => {
      const repository = await findRepository(event);
      return repository ? logged('listing conflicts', getConflicts(repository)) : [];
    },
    'git:isInConflict': (_event, path) => isInConflict(path),
    'git:resolveConflict': (event, file, choice, index) =>
      changeRepository(event, 'resolving a conflict', (repository) =>
        resolveConflict(repository, file, choice, index),
      ),
    'git:getFileContent': async (event, file, explicit) =>
      readConflictedText(await requireRepository(event, explicit), file),
    'git:saveResolvedFile': async (event, file, text, explicit, loadedHash) => {
      const save: Change = (repository) => saveResolvedFile(repository, file, text, loadedHash);
      await changeRepository(event, 'saving a resolved file', save, explicit);
      return { success: true };
    },
    'git:resolveBinaryConflict': async (event, file, side, explicit) => {
      const keep: Change = (repository) => resolveBinaryConflict(repository, file, side);
      await changeRepository(event, 'keeping one version of a file', keep, explicit);
      return { success: true };
    },

    'git:getLog': (event, count) =>
      readRepository(event, 'getting git log', (repository) => getLog(repository, count ?? 50)),
    'git:getCommitFiles': async (event, hash) =>
      (await readRepository(event, 'getting commit files', (repository) =>
        getCommitFiles(repository, hash),
      )) ?? [],
    'git:getCommitDetails': (event, hash) =>
      readRepository(event, 'getting commit details', (repository) => getCommitDetails(repository, hash)),
    'git:getAuthorAvatar': async (event, email, hash) =>
      projectOf(event) ? resolveAuthorAvatar(email, hash, await findRepository(event)) : null,

    'git:getRemoteUrl': (event) => readRepository(event, 'getting the remote URL', getRemoteUrl),
    'git:get-remote': (event) => readRepository(event, 'getting git remote', getOriginUrl),
    'git:setRemoteUrl': (event, url) =>
      change(event, 'setting remote URL', (repository) => setOriginUrl(repository, url)),
    'git:add-remote': async (event, _name, url) => {
      await changeRepository(event, 'adding git remote', (repository) => addOrigin(repository, url));
    },
    'git:removeRemote': (event) => change(event, 'removing remote', removeOrigin),
    'git:fetch': async (event, options) => {
      const repository = await findRepository(event);
      if (!repository) return null;
      return options?.automatic ? fetchAutomatically(repository) : fetchRemotes(repository);
    },
    'git:pull': (event) =>
      change(event, 'pulling from remote', (repository, passOn) =>
        pullBranch(repository, passOn, event.scope.branch),
      ),
    'git:pushBranch': (event) =>
      changeRepository(event, 'pushing branch', (repository, passOn) =>
        pushBranch(repository, passOn, event.scope.branch),
      ),
  });
}

export function registerRepoSelectionIpc(): void {
  registerChannels(gitRepoChannels, {
    'git:listRepos': listRepositories,
    'git:selectRepo': selectRepository,
  });
}
