import { lstat } from 'node:fs/promises';
import { join } from 'node:path';
import type { GitPathStatus } from '@pelmor/contract';
import { pathInside } from '@pelmor/engine/node';
import { gitUnasked } from './gitUnasked';

export interface WorkingTreeStatus {
  files: GitPathStatus[];
  conflicted: string[];
  current: string | null;
  tracking: string | null;
  /** The upstream is configured, but there is no such branch. */
  isUpstreamGone: boolean;
  ahead: number;
  behind: number;
}

const CONFLICTS = new Set(['DD', 'AU', 'UD', 'UA', 'DU', 'AA', 'UU']);

/** Repositories whose HEAD is a pipe: a status that looked into one would never end. */
export const blockingRepositories = new Set<string>();

/** Git waits for somebody to write to a pipe. It follows no links in these places. */
async function refusePipes(folder: string): Promise<void> {
  for (const path of ['.gitignore', '.gitattributes'].map((name) => join(folder, name)))
    if ((await lstat(path).catch(() => null))?.isFIFO())
      throw new Error(`${path} is a pipe, which git can't read.`);
}

/** The working tree as git sees it; folders of untracked files are listed file by file. */
export async function readStatus(folder: string): Promise<WorkingTreeStatus> {
  await refusePipes(folder);
  const args = ['status', '--porcelain=v1', '--branch', '-z', '--untracked-files=all'];
  const skipped = [...blockingRepositories].flatMap((path) => pathInside(folder, path) || []);
  if (skipped.length > 0) args.push('--', '.', ...skipped.map((path) => `:(exclude,literal)${path}`));
  return parseStatus(await gitUnasked(folder, args, { pathPatterns: skipped.length > 0 }));
}

export function parseStatus(output: string): WorkingTreeStatus {
  // Never taken out of the list one by one: there may be 100,000, and that would hold up every window.
  const entries = output.split('\0').values();
  const status: WorkingTreeStatus = {
    files: [],
    conflicted: [],
    ...parseHeader(entries.next().value ?? ''),
  };
  for (const entry of entries) {
    if (!entry) break;
    if (entry.startsWith('??')) {
      status.files.push({ path: entry.slice(3), index: '??', working_dir: '??' });
      continue;
    }
    const [index, workingTree] = [entry.charAt(0), entry.charAt(1)];
    const path = entry.slice(3);
    const codes = index + workingTree;
    // The old path of a rename or copy stands in an entry of its own.
    const from = /[RC]/.test(codes) ? entries.next().value : undefined;
    if (CONFLICTS.has(codes)) status.conflicted.push(path);
    status.files.push({ path, index, working_dir: workingTree, ...(from && { from }) });
  }
  return status;
}

function parseHeader(header: string): Omit<WorkingTreeStatus, 'files' | 'conflicted'> {
  const text = header.replace(/^## /, '').replace(/^(No commits yet on|Initial commit on) /, '');
  const [names = '', counts = ''] = text.split(' [');
  const [current, tracking] = names.split('...');
  const count = (name: string) => Number(new RegExp(`${name} (\\d+)`).exec(counts)?.[1] ?? 0);
  return {
    current: current && !current.startsWith('HEAD (no branch)') ? current : null,
    tracking: tracking ?? null,
    isUpstreamGone: counts.startsWith('gone'),
    ahead: count('ahead'),
    behind: count('behind'),
  };
}
