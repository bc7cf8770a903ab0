/** Git's one-letter codes of the index and the working tree; "??" in both for an untracked file. */
export interface GitPathStatus {
  /** Relative to the repository. */
  path: string;
  index: string;
  working_dir: string;
  /** The old path of a renamed or copied file. */
  from?: string;
}

export interface GitRepoInfo {
  path: string;
  name: string;
  /** Relative to the project; empty for the project's own folder. */
  relativePath: string;
  branch: string | null;
}

export interface GitRepoList {
  repos: GitRepoInfo[];
  selected: string | null;
}

export interface GitStatusFile {
  path: string;
  index: string;
  workingTree: string;
  status: 'staged' | 'modified' | 'untracked' | 'deleted';
}

/** Paths are relative to the repository. */
export interface GitStatusSummary {
  files: GitStatusFile[];
  staged: string[];
  modified: string[];
  untracked: string[];
  deleted: string[];
  renamed: { from: string; to: string }[];
  conflicted: string[];
  /** The branch has an upstream, or a remote has one of its name. */
  published: boolean;
  /** `<remote>/<branch>` */
  tracking: string | null;
  current: string | null;
  ahead: number;
  behind: number;
  outgoing: boolean;
  /** A merge or rebase waits for its commit, even if nothing is staged. */
  merging: boolean;
  /** What git has prepared for that commit; the id tells one such commit from the next. */
  prepared: { id: string; message: string } | null;
}

export interface GitStashEntry {
  /** Names it for good; its place in the list changes with each new stash. */
  hash: string;
  index: number;
  ref: string;
  message: string;
  /** As git tells it: "2 hours ago". */
  date: string;
}

export interface GitLogEntry {
  hash: string;
  shortHash: string;
  message: string;
  author: string;
  date: string;
  refs: string;
  parents: string[];
}

export interface GitLogResult {
  /** Newest first. */
  all: GitLogEntry[];
  latest: GitLogEntry | null;
}

export interface GitCommitFile {
  path: string;
  /** The path before a rename or copy. */
  oldPath?: string;
  status: string;
  insertions: number;
  deletions: number;
  changes: number;
}

export interface GitCommitDetails {
  hash: string;
  shortHash: string;
  authorName: string;
  authorEmail: string;
  authorDate: string;
  committerName: string;
  committerEmail: string;
  committerDate: string;
  parents: string[];
  refs: string;
  subject: string;
  body: string;
}

export interface GitBranchList {
  activeBranch: string;
  /** The current branch first; a branch that is also on a remote once. */
  branches: string[];
}

export interface GitBranchDiff {
  summary: { files: number; insertions: number; deletions: number };
  files: { status: string; path: string; oldPath: string | null }[];
}

/** The first that is set is used: the token, the agent, the key file. */
export interface GitCloneOptions {
  token?: string;
  useSshAgent?: boolean;
  sshKeyPath?: string;
  sshPassphrase?: string;
}

export interface GitCloneResult {
  clonedPath: string;
  clonedInPlace: false;
  isNewProject: boolean;
  /** The history came, but not all files: large-file storage is missing. */
  lfsWarning: boolean;
  emptyRepo: boolean;
}

export interface ConflictSection {
  current: string;
  incoming: string;
  base: string | null;
  index: number;
}

export interface GitConflictFile {
  file: string;
  sections: ConflictSection[];
  hasConflict: boolean;
}
