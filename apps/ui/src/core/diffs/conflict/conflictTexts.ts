import { enqueue, type PanelTab } from '@pelmor/contract';
import type { MergedVersions } from '@pelmor/document';
import { toast } from 'sonner';
import { create } from 'zustand';
import { bridge } from '../../bridge';
import { followPaths } from '../../drafts/followFiles';
import { copyDraftSoon } from '../../drafts/keepDrafts';
import { hashOf, keepText, loadedHash, setLoadedText } from '../../drafts/openTexts';
import type { SaveOutcome, TabDrafts } from '../../drafts/tabDrafts';
import { useEditorStore } from '../../drafts/useEditorStore';
import { friendlyGitError } from '../../git/data/friendlyGitError';
import { boundBridge } from '../../project/boundBridge';
import type { FileView } from '../elements/FileViewToggle';
import { showConflicts } from './showConflicts';

export interface ConflictFile {
  tabId: string;
  /** From the repository's folder. */
  file: string;
  repoPath: string | undefined;
}

export function conflictOf({ id, source, meta }: PanelTab): ConflictFile {
  const { repoPath, file } = (meta ?? {}) as { repoPath?: string | null; file?: string };
  return { tabId: id, file: source ?? file ?? '', repoPath: repoPath ?? undefined };
}

/** It exists only after its file has been read, so nothing can be saved before that. */
export interface ConflictText {
  /** The whole path. */
  path: string;
  /** While it differs from what was loaded, it is the tab's draft too, which outlives a crash. */
  content: string;
  /** The document before the merge. */
  base?: string | undefined;
  /** The texts before the choices on the cards. */
  undo: string[];
  view: FileView;
  /** Counts the times that the file has replaced the content. */
  reloads: number;
  /** A save was refused, since another program has changed the file. */
  isOutdated: boolean;
}

/** By tab id: choices and edits outlive the tab's screen. */
export const useConflictTexts = create<Record<string, ConflictText | undefined>>()(() => ({}));

export function changeConflict(tabId: string, change: Partial<ConflictText>): void {
  const text = useConflictTexts.getState()[tabId];
  if (!text) return;
  useConflictTexts.setState({ [tabId]: { ...text, ...change } });
  if (change.content !== undefined) keepText(tabId, change.content);
}

export const forgetConflict = (tabId: string): void =>
  useConflictTexts.setState(({ [tabId]: _forgotten, ...others }) => others, true);

const draftOf = (tabId: string): string | undefined => useEditorStore.getState().unsaved[tabId];
export const hasEdits = (tabId: string): boolean => draftOf(tabId) !== undefined;
export const useHasEdits = (tabId: string): boolean =>
  useEditorStore(({ unsaved }) => unsaved[tabId] !== undefined);

export const isDocument = (file: string): boolean => file.endsWith('.pelm');

async function loadVersions({ file, repoPath }: ConflictFile): Promise<MergedVersions | undefined> {
  if (!isDocument(file)) return undefined;
  const read = (stage: string) => bridge.git.getFileAtBranch(stage, file, repoPath);
  const [base, ours, theirs, left] = await Promise.all([':1', ':2', ':3', 'AUTO_MERGE'].map(read));
  // A file that both sides have added has no ancestor.
  return ours != null && theirs != null
    ? { base: base ?? '', ours, theirs, left: left ?? undefined }
    : undefined;
}

async function readConflict(conflict: ConflictFile): Promise<void> {
  const { tabId, file, repoPath } = conflict;
  const asked = useConflictTexts.getState()[tabId];
  const [loaded, root, versions] = await Promise.all([
    bridge.git.getFileContent(file, repoPath),
    bridge.git.getRepoRoot(repoPath),
    loadVersions(conflict),
  ]);
  const hash = await hashOf(loaded);
  const shown = await showConflicts(loaded, versions);
  // After a crash, the draft is there before its file has been read.
  const isOutdated = !asked && hasEdits(tabId) && (await loadedHash(tabId)) !== hash;
  const now = useConflictTexts.getState()[tabId];
  // What was chosen meanwhile stays.
  if (now?.content !== asked?.content) return;
  const content = (now ? undefined : draftOf(tabId)) ?? shown;
  const base = versions?.base;
  if (!isOutdated) setLoadedText(tabId, shown, hash);
  if (now?.content === content) return changeConflict(tabId, { content, isOutdated, base });
  const { view = 'rendered', reloads = 0 } = now ?? {};
  useConflictTexts.setState({
    [tabId]: { path: `${root}/${file}`, content, base, undo: [], view, reloads: reloads + 1, isOutdated },
  });
  keepText(tabId, content);
}

/** One after the other: an older text would hold up the one that has taken its place. */
export const loadConflict = (conflict: ConflictFile): Promise<void> =>
  enqueue(`load ${conflict.tabId}`, () => readConflict(conflict));

/** Has `write` store a tab's text, and reports its failure. */
export const writeConflict = (
  conflict: ConflictFile,
  write: (text: ConflictText, loadedHash: string | undefined) => Promise<unknown>,
): Promise<SaveOutcome> =>
  enqueue(conflict.tabId, async () => {
    const { tabId } = conflict;
    try {
      // The tab may not have shown since a crash.
      if (!useConflictTexts.getState()[tabId]) await loadConflict(conflict);
      const text = useConflictTexts.getState()[tabId];
      if (!text) return 'refused';
      await write(text, await loadedHash(tabId));
      setLoadedText(tabId, text.content);
      changeConflict(tabId, {
        content: useConflictTexts.getState()[tabId]?.content,
        isOutdated: false,
      });
      copyDraftSoon(tabId);
      // The watcher is silent about this window's own saves. What is typed into the file's tab right afterwards must not
      // meet the old text; a failure there is none of this save.
      await followPaths([text.path]).catch(() => {});
      return 'saved';
    } catch (failure) {
      if ((failure as { code?: string }).code === 'FILE_CHANGED') changeConflict(tabId, { isOutdated: true });
      toast.error('Failed to save', { description: friendlyGitError(failure) });
      return 'failed';
    }
  });

/** Saving keeps the work so far in the file, open conflicts too. Only "Mark as Resolved" stages it. */
export const conflictDrafts: TabDrafts = {
  has: ({ id }) => hasEdits(id),
  discard: ({ id }) => forgetConflict(id),
  save: async (tab) => {
    if (!hasEdits(tab.id)) return 'saved';
    const { files } = boundBridge();
    return writeConflict(conflictOf(tab), async ({ path, content }, loadedHash) => {
      if (await bridge.project.isPathInsideLocked(path))
        throw new Error('Project is locked — changes not saved.');
      await files.write(path, content, undefined, loadedHash);
    });
  },
};
