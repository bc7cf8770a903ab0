import { gitUnasked, resolveRef } from './gitUnasked';

const NO_BRANCH = /^(?:HEAD|-.*|:\d|[0-9a-f]{40,64}\^?)$/s;

/** The branch list names a branch that is only on a remote without that remote, and git doesn't know it so. */
export async function findRef(repository: string, name: string): Promise<string> {
  if (NO_BRANCH.test(name) || (await resolveRef(repository, name))) return name;
  const args = ['for-each-ref', '--count=1', '--format=%(refname)', `refs/remotes/*/${name}`];
  return (await gitUnasked(repository, args)).trim() || name;
}
