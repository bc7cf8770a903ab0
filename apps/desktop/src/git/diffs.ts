import type { GitBranchDiff, GitCommitFile } from '@pelmor/contract';
import { findRef } from './findRef';
import { gitUnasked, resolveRef } from './gitUnasked';
import { checkedArgument } from './runGit';

/** The status as git prints it: a letter, for renames and copies with their similarity. */
function parseNameStatus(output: string): GitBranchDiff['files'] {
  const tokens = output.split('\0').values();
  const files: GitBranchDiff['files'] = [];
  for (const status of tokens) {
    const oldPath = /^[RC]/.test(status) ? (tokens.next().value ?? null) : null;
    const path = tokens.next().value;
    if (path) files.push({ status, path, oldPath });
  }
  return files;
}

/** By the path after the change. A binary file has no counts. */
function parseNumstat(output: string): Map<string, { insertions: number; deletions: number }> {
  const tokens = output.split('\0').values();
  const counts = new Map<string, { insertions: number; deletions: number }>();
  for (const token of tokens) {
    const [insertions, deletions, ...parts] = token.split('\t');
    // The old and the new path of a rename follow as tokens of their own.
    const path = parts.join('\t') || (tokens.next().value && tokens.next().value);
    if (path) counts.set(path, { insertions: Number(insertions) || 0, deletions: Number(deletions) || 0 });
  }
  return counts;
}

/** The two sides of a diff. The first commit has no parent, so it is compared with the empty tree. */
async function sidesOf(repository: string, base: string, compare: string): Promise<string[]> {
  const sides = await Promise.all([base, compare].map((name) => findRef(repository, checkedArgument(name))));
  if (!base.endsWith('^') || (await resolveRef(repository, base))) return sides;
  if (!(await resolveRef(repository, base.slice(0, -1)))) return sides;
  return [(await gitUnasked(repository, ['hash-object', '-t', 'tree', '--stdin'])).trim(), compare];
}

async function changedFiles(repository: string, base: string, compare: string) {
  const sides = await sidesOf(repository, base, compare);
  const diff = (form: string) => gitUnasked(repository, ['diff', '-M', '-z', form, ...sides, '--']);
  const [names, numbers] = await Promise.all([diff('--name-status'), diff('--numstat')]);
  const counts = parseNumstat(numbers);
  return parseNameStatus(names).map((file) => ({
    ...file,
    insertions: 0,
    deletions: 0,
    ...counts.get(file.path),
  }));
}

/** Against the first parent. */
export async function getCommitFiles(repository: string, hash: string): Promise<GitCommitFile[]> {
  return (await changedFiles(repository, `${hash}^`, hash)).map(({ oldPath, status, ...file }) => ({
    ...file,
    ...(oldPath && { oldPath }),
    status: status.charAt(0),
    changes: file.insertions + file.deletions,
  }));
}

export async function diffBranches(
  repository: string,
  base: string,
  compare: string,
): Promise<GitBranchDiff> {
  const files = await changedFiles(repository, base, compare);
  const sum = (count: 'insertions' | 'deletions') => files.reduce((total, file) => total + file[count], 0);
  return {
    summary: { files: files.length, insertions: sum('insertions'), deletions: sum('deletions') },
    files: files.map(({ status, path, oldPath }) => ({ status, path, oldPath })),
  };
}

export const diffFile = async (
  repository: string,
  base: string,
  compare: string,
  file: string,
): Promise<string> =>
  gitUnasked(repository, ['diff', ...(await sidesOf(repository, base, compare)), '--', file]);
