import { enqueue, type PanelTab } from '@pelmor/contract';
import type { QueryKey } from '@tanstack/react-query';
import { toast } from 'sonner';
import { create } from 'zustand';
import { bridge } from '../bridge';
import { tabContentKeysOf, updateCachedContent } from '../cache/cachedTabs';
import { getQueryClient } from '../cache/queryClient';
import { onCoreEvent } from '../events/relayCoreEvents';
import { withSlashes } from '../helpers/paths';
import { copyDraftSoon } from './keepDrafts';
import { mergeInWorker } from './mergeInWorker';
import { draftOf, hashOf, keepText, loadedHash, loadedText, setLoadedText, textEditorOf } from './openTexts';
import { allTabs } from './tabDrafts';
import { useEditorStore } from './useEditorStore';

interface ChangedFile {
  text: string;
  hash: string;
  isUtf8: boolean;
  source: string;
}

/**
 * By tab id: what another program wrote to a file below its draft, so that the user decides whether the draft stays; null
 * for a file that has been deleted.
 */
export const useChangedFilesStore = create<Record<string, ChangedFile | null>>()(() => ({}));

export function settleChangedFile(tabId: string): void {
  if (!(tabId in useChangedFilesStore.getState())) return;
  useChangedFilesStore.setState(({ [tabId]: _settled, ...others }) => others, true);
}

const STILL_FOR_MS = 50;

type FileTab = Pick<PanelTab, 'id' | 'source'>;

/** Shows what another program wrote to a tab's file. What the user typed is never replaced unasked. */
export const followFile = (tab: FileTab): Promise<void> => enqueue(tab.id, () => compareWithFile(tab));

/** For a task that already runs in the tab's queue. */
export async function compareWithFile({ id, source }: FileTab, attempts = 5): Promise<void> {
  // While it is still being loaded there is nothing to compare.
  if (!source || (loadedText(id) === undefined && draftOf(id) === undefined)) return;
  const found = await bridge.files.hash(source);
  if (!found.exists) return useChangedFilesStore.setState({ [id]: null });
  const { hash } = found;
  const before = await loadedHash(id);
  if (hash === before && loadedText(id) !== undefined) return settleChangedFile(id);
  // The user has been asked already.
  if (hash === useChangedFilesStore.getState()[id]?.hash) return;
  const text = await bridge.files.read(source);
  if (text === null) return;
  // Some programs write their files bit by bit; half a text must not be taken for all of it.
  await new Promise((resolve) => setTimeout(resolve, STILL_FOR_MS));
  if ((await bridge.files.hash(source)).hash !== hash) {
    return attempts > 1 ? compareWithFile({ id, source }, attempts - 1) : undefined;
  }

  const changed = { text, hash, isUtf8: (await hashOf(text)) === hash, source };
  const draft = draftOf(id);
  if (draft === undefined || draft === text) return takeText(id, changed);
  // A draft that came without its file's text was made from what the file holds now, unless it knows better.
  if (loadedText(id) !== undefined || (before ?? hash) !== hash) {
    return useChangedFilesStore.setState({ [id]: changed });
  }
  setLoadedText(id, text, hash);
  settleChangedFile(id);
}

function takeText(id: string, { text, hash, isUtf8 }: Omit<ChangedFile, 'source'>): void {
  const hadDraft = draftOf(id) !== undefined;
  setLoadedText(id, text, hash);
  updateCachedContent(id, text, isUtf8);
  if (hadDraft) useEditorStore.getState().clearUnsaved(id);
  textEditorOf(id)?.show({ text, isUtf8 });
  settleChangedFile(id);
}

/** Shows what the file holds, whatever was typed; that can be had back with undo. */
export const takeFile = ({ id, source }: FileTab): Promise<void> =>
  enqueue(id, async () => {
    const text = source && (await bridge.files.read(source));
    if (typeof text !== 'string') return;
    const hash = await hashOf(text);
    takeText(id, { text, hash, isUtf8: (await bridge.files.hash(source ?? '')).hash === hash });
  });

/**
 * The file's new text with the user's changes: a save of the draft as it is would take back a colleague's. Nothing for a
 * file that can't be merged, or is empty now.
 */
async function mergeDraft(tabId: string, changed: ChangedFile): Promise<string | undefined> {
  const base = loadedText(tabId);
  if (!changed.isUtf8 || !changed.text.trim() || base === undefined) return undefined;
  const ours = draftOf(tabId) ?? base;
  const kind = changed.source.endsWith('.pelm') ? 'document' : 'text';
  const merged = await mergeInWorker(kind, { base, ours, theirs: changed.text }).catch(console.error);
  const wasTyping = (draftOf(tabId) ?? base) !== ours;
  return wasTyping ? mergeDraft(tabId, changed) : (merged ?? undefined);
}

/** The user's answer to a file that changed below a draft; queued, since a save may be under way. */
export const decideOnChangedFile = (tabId: string, answer: 'keepDraft' | 'takeFile'): Promise<void> =>
  enqueue(tabId, async () => {
    const changed = useChangedFilesStore.getState()[tabId];
    if (!changed) return;
    if (answer === 'takeFile') return takeText(tabId, changed);
    // Kept now, they would settle the conflicts, and take back what a colleague has changed.
    if (await bridge.git.isInConflict(changed.source)) {
      toast.warning("Resolve the file's merge conflicts first", {
        description: 'Until then, your changes stay here unsaved.',
      });
      return;
    }
    const merged = await mergeDraft(tabId, changed);
    setLoadedText(tabId, changed.text, changed.hash);
    if (merged !== undefined) {
      keepText(tabId, merged);
      textEditorOf(tabId)?.show({ text: merged, isUtf8: true });
    }
    settleChangedFile(tabId);
    copyDraftSoon(tabId);
  });

/** Brings the tabs of these files up to date. */
export async function followPaths(paths: string[]): Promise<void> {
  const changed = new Set(paths.map(withSlashes));
  const follow = (tab: PanelTab) => {
    if (!tab.source || !changed.has(withSlashes(tab.source))) return undefined;
    if (loadedText(tab.id) !== undefined) return followFile(tab);
    // Its file may have been missing until now, or its editor is closed and will begin with what is cached.
    const reread = (queryKey: QueryKey) =>
      getQueryClient().invalidateQueries({ queryKey, refetchType: 'all' });
    return Promise.all(tabContentKeysOf(tab.source).map(reread));
  };
  await Promise.all((await allTabs()).map(follow));
}

const BURST_MS = 50;
/** Many programs delete a file only to write it anew. */
const GONE_FOR_MS = 300;

/** Follows every change that the core sees in the files of open tabs. */
export function followChangedFiles(): void {
  const paths: string[] = [];
  const note = ({ path }: { path: string }) => {
    if (paths.length === 0) setTimeout(() => void followPaths(paths.splice(0)), BURST_MS);
    paths.push(path);
  };
  onCoreEvent('file:changed', note);
  onCoreEvent('document:changed', note);
  onCoreEvent('env:changed', note);
  onCoreEvent('file:new', note);
  onCoreEvent('file:delete', (deleted) => void setTimeout(() => note(deleted), GONE_FOR_MS));
}
