import { change, pushed, request } from '../channel';
import type { FileBlobInfo, FileWatchEvent } from '../records/files';
import type {
  GitBranchDiff,
  GitBranchList,
  GitCloneOptions,
  GitCloneResult,
  GitCommitDetails,
  GitCommitFile,
  GitConflictFile,
  GitLogResult,
  GitRepoList,
  GitStashEntry,
  GitStatusSummary,
} from '../records/git';

/** Answered from the very start, before calls are timed. `repoPath` is the selected repository when absent. */
export const gitBranchChannels = {
  'git:getBranches': request<() => GitBranchList | null>(),
  'git:checkout': change<(branch: string) => GitBranchList>(),
  'git:createBranch': change<(branch: string) => GitBranchList>(),
  'git:createBranchFrom': change<(branch: string, fromBranch: string) => GitBranchList>(),
  'git:updateGitignore': change<(patterns: string[], folder?: string) => void>(),
  'git:diffBranches': request<(base: string, compare: string, repoPath?: string) => GitBranchDiff>(),
  'git:diffFile': request<(refA: string, refB: string, file: string, repoPath?: string) => string>(),
  'git:getFileBlob': request<(ref: string | null, path: string, repoPath?: string) => FileBlobInfo | null>(),
  'git:getFileAtBranch': request<(ref: string, path: string, repoPath?: string) => string | null>(),
};

export const gitChannels = {
  'git:getRepoRoot': request<(repoPath?: string) => string | null>(),
  'git:clone': change<(url: string, options?: GitCloneOptions) => GitCloneResult>(),
  'git:initialize': change<() => true>(),
  /** Null where there is no repository; fails with git's reason where there is one that git can't read. */
  'git:getStatus': request<() => GitStatusSummary | null>(),
  'git:stage': change<(paths: string[]) => true>(),
  'git:unstage': change<(paths: string[]) => true>(),
  /** Answers with the number of files in the commit. Fails with `NOTHING_STAGED`. */
  'git:commit': change<(message: string) => { files: number }>(),
  /** Undoes nothing once another commit than the named one is the last. Answers with the commit's message. */
  'git:uncommit': change<(hash: string) => string>(),
  'git:discard': change<(paths: string[]) => true | { canceled: true }>(),
  'git:getLog': request<(count?: number) => GitLogResult | null>(),
  'git:getCommitFiles': request<(hash: string) => GitCommitFile[]>(),
  'git:getCommitDetails': request<(hash: string) => GitCommitDetails | null>(),
  'git:getAuthorAvatar': request<(email: string, hash: string) => string | null>(),
  'git:get-remote': request<() => string | null>(),
  'git:add-remote': change<(name: string, url: string) => void>(),
  'git:pushBranch': change<() => { branch: string }>(),
  'git:pull': change<() => true>(),
  /** An automatic fetch answers null without remotes, and where the repository's own configuration names programs. */
  'git:fetch': change<(options?: { automatic?: boolean }) => true | null>(),
  /** Without its password or token. */
  'git:getRemoteUrl': request<() => string | null>(),
  'git:setRemoteUrl': change<(url: string) => true>(),
  'git:removeRemote': change<() => true>(),
  'git:stash': change<(message?: string) => true>(),
  'git:stashList': request<() => GitStashEntry[]>(),
  'git:stashPop': change<(hash: string) => true>(),
  'git:getConflicts': request<() => GitConflictFile[]>(),
  /** By the file's full path, in whichever repository it lies. */
  'git:isInConflict': request<(path: string) => boolean>(),
  /** Without an index, every conflict of the file. */
  'git:resolveConflict':
    change<
      (file: string, choice: 'current' | 'incoming' | 'both', index?: number) => { resolved: boolean }
    >(),
  'git:getFileContent': request<(file: string, repoPath?: string) => string>(),
  /** Writes and stages. A file that no longer has `loadedHash` is left alone (`FILE_CHANGED`). */
  'git:saveResolvedFile':
    change<(file: string, text: string, repoPath?: string, loadedHash?: string) => { success: true }>(),
  'git:resolveBinaryConflict':
    change<(file: string, choice: 'current' | 'incoming', repoPath?: string) => { success: true }>(),
  'git:changed': pushed<[change: FileWatchEvent | { path: string }]>(),
  /** Files of the window's project were saved, or changed by another program; once for a burst. */
  'git:workingTreeChanged': pushed<[]>(),
  'git:clone:progress': pushed<[progress: { stage: string; progress: number }]>(),
};

export const gitRepoChannels = {
  'git:listRepos': request<(refresh?: boolean) => GitRepoList>(),
  'git:selectRepo': change<(path: string) => string>(),
};
