import { toast } from 'sonner';
import { create } from 'zustand';
import { bridge } from '../../bridge';
import { followPaths } from '../../drafts/followFiles';
import { hashOf } from '../../drafts/openTexts';
import type { SaveOutcome, TabDrafts } from '../../drafts/tabDrafts';
import { friendlyGitError } from '../../git/data/friendlyGitError';
import { enqueue } from '../../helpers/enqueue';
import type { FileView } from '../elements/FileViewToggle';

export interface ConflictFile {
  tabId: string;
  /** From the repository's folder. */
  file: string;
  repoPath: string | undefined;
}

/** It exists only after its file has been read, so nothing can be saved before that. */
export interface ConflictText {
  /** The whole path. */
  path: string;
  /** What the file held when it was last read or written. */
  loaded: string;
  content: string;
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

export const changeConflict = (tabId: string, change: Partial<ConflictText>): void =>
  useConflictTexts.setState(({ [tabId]: text }) => (text ? { [tabId]: { ...text, ...change } } : {}));

export const forgetConflict = (tabId: string): void =>
  useConflictTexts.setState(({ [tabId]: _forgotten, ...others }) => others, true);

export const hasEdits = (text: ConflictText | undefined): boolean => text?.content !== text?.loaded;

export async function loadConflict({ tabId, file, repoPath }: ConflictFile): Promise<void> {
  const asked = useConflictTexts.getState()[tabId];
  const [loaded, root] = await Promise.all([
    bridge.git.getFileContent(file, repoPath),
    bridge.git.getRepoRoot(repoPath),
  ]);
  const now = useConflictTexts.getState()[tabId];
  // What was chosen meanwhile stays.
  if (now?.content !== asked?.content) return;
  if (now?.content === loaded) return changeConflict(tabId, { loaded, isOutdated: false });
  const { view = 'rendered', reloads = 0 } = now ?? {};
  const path = `${root}/${file}`;
  useConflictTexts.setState({
    [tabId]: { path, loaded, content: loaded, undo: [], view, reloads: reloads + 1, isOutdated: false },
  });
}

/** Has `write` store a tab's text, and reports its failure. */
export const writeConflict = (
  tabId: string,
  write: (text: ConflictText, loadedHash: string) => Promise<unknown>,
): Promise<SaveOutcome> =>
  enqueue(tabId, async () => {
    const text = useConflictTexts.getState()[tabId];
    if (!text) return 'refused';
    try {
      await write(text, await hashOf(text.loaded));
      changeConflict(tabId, { loaded: text.content, isOutdated: false });
      // The watcher is silent about this window's own saves.
      void followPaths([text.path]);
      return 'saved';
    } catch (failure) {
      if ((failure as { code?: string }).code === 'FILE_CHANGED') changeConflict(tabId, { isOutdated: true });
      toast.error('Failed to save', { description: friendlyGitError(failure) });
      return 'failed';
    }
  });

/** Saving keeps the work so far in the file, open conflicts too. Only "Mark as Resolved" stages it. */
export const conflictDrafts: TabDrafts = {
  has: ({ id }) => hasEdits(useConflictTexts.getState()[id]),
  discard: ({ id }) => forgetConflict(id),
  save: async ({ id }) => {
    if (!hasEdits(useConflictTexts.getState()[id])) return 'saved';
    return writeConflict(id, async ({ path, content }, loadedHash) => {
      if (await bridge.project.isPathInsideLocked(path))
        throw new Error('Project is locked — changes not saved.');
      await bridge.files.write(path, content, undefined, loadedHash);
    });
  },
};
