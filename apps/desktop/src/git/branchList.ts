import type { GitBranchList } from '@pelmor/contract';
import { type BranchSummary, getCachedBranchSummary } from './gitStatusCache';
import { git } from './runGit';

/** A branch as people name it, wherever it lies. */
export function stripRemotePrefix(name: string, remotes: string[]): string {
  const below = name.startsWith('remotes/') ? name.slice('remotes/'.length) : name;
  const remote = remotes.find((known) => below.startsWith(`${known}/`));
  return remote ? below.slice(remote.length + 1) : below;
}

export function listBranches({ current, all }: BranchSummary, remotes: string[]): GitBranchList {
  const names = [current, ...all].map((name) => stripRemotePrefix(name, remotes));
  return { activeBranch: names[0] ?? '', branches: [...new Set(names.filter(Boolean))] };
}

/** Null for a folder that is no repository. */
export async function getBranches(repository: string): Promise<GitBranchList | null> {
  const summary = await getCachedBranchSummary(repository);
  if (!summary) return null;
  const remotes = (await git(repository, ['remote'])).split('\n').filter(Boolean);
  return listBranches(summary, remotes);
}
