import { windowEventBroadcaster } from '../log/windowEventBroadcaster';
import { withoutPelmorRules } from './gitignore';
import { resolveRef } from './gitUnasked';
import { listRemotes } from './remotes';
import { checkedArgument, git } from './runGit';
import { pullEnded } from './transfer';

const LEFT_BEHIND = /leaving (\d+ commits?) behind[\s\S]*?\n\n +(\w+)/;

/** Ends with "--": git would take the name of a file or folder as a wish to overwrite its edits. */
async function checkout(repository: string, args: string[]): Promise<void> {
  await pullEnded(repository);
  let told = '';
  const onError = (text: string) => {
    told += text;
  };
  await withoutPelmorRules(repository, () =>
    git(repository, ['checkout', ...args, '--'], { pathPatterns: true, onError }),
  );
  const [, commits, hash] = LEFT_BEHIND.exec(told) ?? [];
  if (!commits) return;
  windowEventBroadcaster.warn({
    title: `You left ${commits} behind on no branch`,
    description: `Git will delete what no branch has. To keep it, run git branch <new-branch-name> ${hash} in a terminal.`,
    duration: 30_000,
  });
}

const isLocal = async (repository: string, branch: string): Promise<boolean> =>
  (await resolveRef(repository, `refs/heads/${branch}`)) !== null;

/** Finds "topic" on the first remote that has it, and "origin/topic" on the one it names. */
async function findRemoteBranch(repository: string, name: string) {
  const remotes = await listRemotes(repository);
  const named = remotes.filter((remote) => name.startsWith(`${remote}/`));
  const candidates = [
    ...remotes.map((remote) => ({ remote, branch: name })),
    ...named.map((remote) => ({ remote, branch: name.slice(remote.length + 1) })),
  ];
  for (const { remote, branch } of candidates) {
    const ref = `refs/remotes/${remote}/${branch}`;
    if (branch !== 'HEAD' && (await resolveRef(repository, ref)))
      return { remote, branch: checkedArgument(branch), ref };
  }
  return null;
}

export async function checkoutBranch(repository: string, name: string): Promise<void> {
  const found = (await isLocal(repository, checkedArgument(name)))
    ? null
    : await findRemoteBranch(repository, name);
  if (!found || (await isLocal(repository, found.branch))) {
    await checkout(repository, [found?.branch ?? name]);
    return;
  }
  // By hand: `--track` refuses a branch that the remote's refspec doesn't cover, as in a single-branch clone.
  await checkout(repository, ['--no-track', '-b', found.branch, found.ref]);
  await git(repository, ['config', `branch.${found.branch}.remote`, checkedArgument(found.remote)]);
  await git(repository, ['config', `branch.${found.branch}.merge`, `refs/heads/${found.branch}`]);
}

async function startOf(repository: string, source: string): Promise<string> {
  if (await isLocal(repository, checkedArgument(source))) return `refs/heads/${source}`;
  return (await findRemoteBranch(repository, source))?.ref ?? source;
}

/** It tracks nothing, or its first push would go to the source branch. */
export async function createBranch(repository: string, name: string, source?: string): Promise<void> {
  const start = source === undefined ? [] : [await startOf(repository, source)];
  await checkout(repository, ['--no-track', '-b', checkedArgument(name), ...start]);
}
