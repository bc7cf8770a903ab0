import { lstat } from 'node:fs/promises';
import { join } from 'node:path';
import type { FileBlobInfo } from '@pelmor/contract';
import { pathInside } from '@pelmor/engine/node';
import { describeBlob, readWorkingTreeBlob } from '../disk/blobInfo';
import { pathExists } from '../disk/pathExists';
import { gitUnasked, resolveRef } from './gitUnasked';
import { GitError, git } from './runGit';

/** A submodule, or a repository that somebody has cloned into this one. */
export async function isRepositoryInside(repository: string, path: string): Promise<boolean> {
  const folder = join(repository, path);
  // A link to a repository is a file for git.
  const found = await lstat(folder.replace(/[\\/]$/, '')).catch(() => null);
  return found?.isDirectory() === true && pathExists(join(folder, '.git'));
}

/** Git knows it by its commit only, which lies in the other repository. */
export const describeRepository = (path: string, commit: string): FileBlobInfo => ({
  ...describeBlob(path, null),
  exists: true,
  binary: true,
  category: 'binary',
  label: 'Submodule',
  commit,
});

/** What a path of the working tree is. */
export async function readWorkingTreeEntry(repository: string, path: string): Promise<FileBlobInfo> {
  const blob = await readWorkingTreeBlob(repository, path);
  const isRepository =
    !blob.exists &&
    pathInside(repository, join(repository, path)) &&
    (await isRepositoryInside(repository, path));
  const commit = isRepository && (await resolveRef(join(repository, path), 'HEAD'));
  return commit ? describeRepository(path, commit) : blob;
}

/** The commit that a ref, or the index for ":0" to ":3", records for a submodule; null for any other path. */
export async function submoduleCommitAt(
  repository: string,
  ref: string,
  path: string,
): Promise<string | null> {
  const args = ref.startsWith(':') ? ['ls-files', '--stage'] : ['ls-tree', '--full-tree', ref];
  const listed = await gitUnasked(repository, [...args, '-z', '--', path.replace(/\/$/, '')]);
  const entries = listed.matchAll(/(?:^|\0)160000 (?:commit )?([0-9a-f]+)(?: (\d))?\t/g);
  return [...entries].find(([, , stage]) => !stage || stage === ref.slice(1))?.[1] ?? null;
}

/** Why the commit at which the repository inside stands is better not staged; null when it may be. */
export async function whyNotStaged(repository: string, path: string): Promise<string | null> {
  const recorded = await submoduleCommitAt(repository, ':0', path);
  if (!recorded) return 'It is a repository of its own. Add it with git submodule add in a terminal.';
  const folder = join(repository, path);
  if ((await resolveRef(folder, 'HEAD')) === recorded) return null;
  // A pull records a colleague's update and leaves the submodule's files as they are. Git fails if it has no such commit.
  const isOlder = await gitUnasked(folder, ['merge-base', '--is-ancestor', 'HEAD', recorded]).then(
    () => true,
    (failure) => !(failure instanceof GitError && failure.exitCode === 1),
  );
  return isOlder
    ? 'That would go back to an older commit. Discard the change to get the recorded one, or run git add in a terminal.'
    : null;
}

/** Fetches the recorded commit if need be. */
export async function checkoutRecordedCommit(repository: string, path: string): Promise<void> {
  const named = ['--not', '--branches', '--tags', '--remotes'];
  const unnamed = await gitUnasked(join(repository, path), ['rev-list', '--max-count=1', 'HEAD', ...named]);
  if (unnamed) throw new Error('The submodule has commits that are on no branch. Create one for them first.');
  await git(repository, ['submodule', 'update', '--checkout', '--', path], { isRemote: true });
}
