import type { FileTreeNode, GitPathStatus } from '@pelmor/contract';

/** The colour of a name by its state in git; the first rule that holds on either side decides. */
export function gitStatusColorClass(status: GitPathStatus | null | undefined): string | undefined {
  if (!status) return undefined;
  const codes = [status.index, status.working_dir];
  if (codes.some((code) => code?.startsWith('?'))) return 'text-vcs-added';
  if (codes.includes('M')) return 'text-vcs-modified';
  if (codes.includes('A')) return 'text-vcs-added';
  if (codes.includes('D')) return 'text-vcs-removed';
  if (codes.includes('R')) return 'text-vcs-modified';
  return undefined;
}

export const rowGitStatusClass = ({ type, git, aggregatedGitStatus }: FileTreeNode): string | undefined =>
  gitStatusColorClass(type === 'file' ? git : aggregatedGitStatus);
