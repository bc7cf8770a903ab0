import { gitUnasked, resolveRef } from './gitUnasked';

const NO_BRANCH = /^(?:HEAD|-.*|:\d|[0-9a-f]{40,64}\^?)$/s;

/**
 * Git takes a name for a tag before it takes it for a branch. And the branch list names a branch that is only on a remote
 * without that remote, and git doesn't know it so.
 */
export async function findRef(repository: string, name: string): Promise<string> {
  if (NO_BRANCH.test(name)) return name;
  const branch = `refs/heads/${name}`;
  if (await resolveRef(repository, branch)) return branch;
  if (await resolveRef(repository, name)) return name;
  const args = ['for-each-ref', '--count=1', '--format=%(refname)', `refs/remotes/*/${name}`];
  return (await gitUnasked(repository, args)).trim() || name;
}
