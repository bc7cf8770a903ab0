import { ensurePelmorGitignore } from '../git/gitignore';

/** The private files must not be committed; a project without git has no need of this. */
export const keepOutOfGit = (folder: string): Promise<unknown> =>
  ensurePelmorGitignore(folder).catch(() => {});
