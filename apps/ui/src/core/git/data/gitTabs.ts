/*
 * Opens the panel tabs that show diffs, files at a commit and merge conflicts. The exported
 * openers build a title, a source and metadata; diffs pass through openDiff and a conflict goes
 * straight to openTab, which adds a random id and the current place before handing the tab to the
 * panel. The selected repository is read at the moment of opening and stored in the metadata, so a
 * tab stays tied to it when the selection moves on.
 */
import type { GitLogEntry, GitRepoList, PanelTab } from '@pelmor/contract';
import { cacheKeys } from '../../cache/cacheKeys';
import { getQueryClient } from '../../cache/queryClient';
import { rememberPlace } from '../../focus/rememberPlace';
import { fileName } from '../../helpers/paths';
import { cachedProject } from '../../project/useAppState';
import { addPanelTab } from '../../tabs/panelTabs';
import { attemptGit } from './friendlyGitError';

export type DiffTabMeta = {
  baseBranch: string;
  /** "working-directory" for the working tree. */
  compareBranch: string;
  filePath?: string;
  /** Of a renamed file, as the base has it. */
  basePath?: string;
  isWorkingDirectory?: boolean;
  viewOnly?: boolean;
  repoPath: string | null;
};

export type CommitName = Pick<GitLogEntry, 'hash' | 'shortHash'>;

/**
 * Reads the cache without fetching or subscribing, so it gives null while the list hasn't been
 * loaded as well as when nothing is selected.
 */
const selectedRepository = (): string | null =>
  getQueryClient().getQueryData<GitRepoList>(cacheKeys.gitRepos(cachedProject()))?.selected ?? null;

/** The core finds the tab that already shows the same; an id made of a hash would recur in a second clone. */
function openTab(tab: Omit<PanelTab, 'id'>): Promise<void> {
  const added = { panelId: 'main', tab: { id: crypto.randomUUID(), ...tab }, place: rememberPlace() };
  return attemptGit("Couldn't open the tab", () => addPanelTab(added));
}

const openDiff = (title: string, source: string, meta: Omit<DiffTabMeta, 'repoPath'>): Promise<void> =>
  openTab({ type: 'diff', title, source, meta: { ...meta, repoPath: selectedRepository() } });

export const openWorkingTreeDiff = (base: string, path: string, basePath?: string): Promise<void> =>
  openDiff(`${fileName(path)} | ${base} >>> working-directory`, path, {
    baseBranch: base,
    compareBranch: 'working-directory',
    filePath: path,
    ...(basePath && { basePath }),
    isWorkingDirectory: true,
  });

/**
 * For main and dev the title is "main >>> dev" and the source is "main..dev".
 */
export const openBranchDiff = (base: string, compare: string): Promise<void> =>
  openDiff(`${base} >>> ${compare}`, `${base}..${compare}`, { baseBranch: base, compareBranch: compare });

/**
 * Compares a commit with its first parent, which git writes as hash^. The short hash serves the
 * title alone; the full one, with or without ^, is the form that freshnessOf in the queries takes
 * as unchanging.
 */
export const openCommitDiff = ({ hash, shortHash }: CommitName): Promise<void> =>
  openDiff(`${shortHash}^ >>> ${shortHash}`, `${hash}^..${hash}`, {
    baseBranch: `${hash}^`,
    compareBranch: hash,
  });

export const openCommitFileDiff = ({ hash, shortHash }: CommitName, path: string): Promise<void> =>
  openDiff(`${fileName(path)} | ${shortHash}^ >>> ${shortHash}`, path, {
    baseBranch: `${hash}^`,
    compareBranch: hash,
    filePath: path,
    isWorkingDirectory: false,
  });

/**
 * Both sides name the same commit, so there is nothing to compare: viewOnly marks the tab as
 * showing one version.
 */
export const openFileAtCommit = ({ hash, shortHash }: CommitName, path: string): Promise<void> =>
  openDiff(`${fileName(path)} (${shortHash})`, path, {
    baseBranch: hash,
    compareBranch: hash,
    filePath: path,
    isWorkingDirectory: false,
    viewOnly: true,
  });

export const openConflict = (path: string): Promise<void> =>
  openTab({
    type: 'conflict',
    title: `Conflict: ${fileName(path)}`,
    source: path,
    meta: { repoPath: selectedRepository() },
  });
