/*
 * Builds one list of branch names from local and remote ones. With a remote "origin",
 * "remotes/origin/topic" becomes "topic" and merges with a local "topic".
 */
import type { GitBranchList } from '@pelmor/contract';
import { type BranchSummary, getCachedBranchSummary } from './gitStatusCache';
import { listRemotes } from './remotes';

/** A branch as people name it, wherever it lies. */
export function stripRemotePrefix(name: string, remotes: string[]): string {
  const below = name.startsWith('remotes/') ? name.slice('remotes/'.length) : name;
  const remote = remotes.find((known) => below.startsWith(`${known}/`));
  return remote ? below.slice(remote.length + 1) : below;
}

export function listBranches({ current, all }: BranchSummary, remotes: string[]): GitBranchList {
  // The current branch goes first so that `names[0]` is the active one; the `Set` then drops its
  // second mention, and `filter` an empty name.
  const names = [current, ...all].map((name) => stripRemotePrefix(name, remotes));
  return { activeBranch: names[0] ?? '', branches: [...new Set(names.filter(Boolean))] };
}

/** Null for a folder that is no repository. */
export async function getBranches(repository: string): Promise<GitBranchList | null> {
  const summary = await getCachedBranchSummary(repository);
  if (!summary) return null;
  const remotes = await listRemotes(repository);
  return listBranches(summary, remotes);
}
