/** Git's one-letter codes of the index and the working tree; "??" in both for an untracked file. */
export interface GitPathStatus {
  /** Relative to the repository. */
  path: string;
  index: string;
  working_dir: string;
}
