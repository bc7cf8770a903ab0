import { getCachedBranchSummary } from './gitStatusCache';

const NO_BRANCH = /^(?:HEAD|:\d|[0-9a-f]{40,64}\^?)$/;

/** The branch list names a branch that is only on a remote without that remote, and git doesn't know it so. */
export async function findRef(repository: string, name: string): Promise<string> {
  if (NO_BRANCH.test(name)) return name;
  const branches = (await getCachedBranchSummary(repository))?.all ?? [];
  if (branches.includes(name)) return name;
  return branches.find((branch) => branch.replace(/^remotes\/[^/]+\//, '') === name) ?? name;
}
