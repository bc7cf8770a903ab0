import { toast } from 'sonner';
import { emitPluginEvent } from '../../plugins/pluginEvents';
import { bridge } from '../bridge';
import { editorPlaces } from '../editors/editorPlaces';
import { loadedHash, setLoadedText } from '../editors/openTexts';
import { useActiveEditorStore } from '../editors/useActiveEditorStore';
import { useEditorStore } from '../editors/useEditorStore';
import { rootLogger } from '../log/Logger';
import { allTabs } from '../tabs/tabDrafts';

const draftNow = (tabId: string): string | undefined => useEditorStore.getState().unsaved[tabId];

/** A second after a change; large texts wait longer, so that hardly more than a megabyte a second is written. */
const delayOf = (text: string): number => Math.min(1000 + text.length / 1000, 10_000);

const timers = new Map<string, ReturnType<typeof setTimeout>>();

/** Has the core copy a draft soon. A key more doesn't put it off: whoever types without a pause is safe as well. */
export function copyDraftSoon(tabId: string): void {
  const text = draftNow(tabId);
  if (text === undefined || timers.has(tabId)) return;
  timers.set(
    tabId,
    setTimeout(() => void copyDraft(tabId), delayOf(text)),
  );
}

function cancelCopy(tabId: string): void {
  clearTimeout(timers.get(tabId));
  timers.delete(tabId);
}

async function copyDraft(tabId: string): Promise<void> {
  cancelCopy(tabId);
  const hash = await loadedHash(tabId);
  // Read only now: it may have ended meanwhile.
  const text = draftNow(tabId);
  if (text === undefined) return;
  const cursor = useActiveEditorStore.getState().editorViews[tabId]?.state.selection.main.head;
  // The core takes everything in turn, so nobody waits for its answer.
  bridge.autosave.save(tabId, text, { loadedHash: hash, cursor }).then(
    () => tellPlugins(tabId),
    (failure) => tellFailure(tabId, failure),
  );
}

async function tellPlugins(tabId: string): Promise<void> {
  const tab = (await allTabs()).find(({ id }) => id === tabId);
  if (tab && !tab.source) emitPluginEvent('file:saved', { filePath: tabId, tabId });
}

function tellFailure(tabId: string, failure: Error): void {
  // Its tab has closed.
  if (draftNow(tabId) === undefined) return;
  rootLogger.error('A draft could not be kept', failure);
  toast.error('Unsaved changes have no copy', {
    id: 'draft-without-copy',
    description: `Save them, or a crash would lose them. ${failure.message}`,
  });
}

/** Before the user is asked about drafts: a copy made later could outlive the answer. */
export const copyWaitingDrafts = async (): Promise<void> => {
  await Promise.all([...timers.keys()].map(copyDraft));
};

function followDrafts(): void {
  useEditorStore.subscribe(({ unsaved }, { unsaved: before }) => {
    if (unsaved === before) return;
    for (const id of Object.keys(unsaved)) if (unsaved[id] !== before[id]) copyDraftSoon(id);
    for (const id of Object.keys(before)) {
      if (id in unsaved) continue;
      cancelCopy(id);
      // At once: after a crash, an older text must not come back over a newer file.
      void bridge.autosave.delete(id);
    }
  });
}

async function restoreDraft(tabId: string): Promise<void> {
  const { content, loadedHash: hash, cursor } = await bridge.autosave.load(tabId);
  if (content === null) return;
  // Which text that hash belongs to shows when the tab is compared with its file.
  if (hash) setLoadedText(tabId, null, hash);
  if (cursor !== undefined) editorPlaces.startAt(tabId, cursor);
  useEditorStore.getState().setUnsaved(tabId, content);
}

/** The core keeps a copy of every draft, so that it outlives the page. Files get theirs back before the first look. */
export async function keepDrafts(): Promise<void> {
  try {
    const files = (await allTabs()).filter(({ type, source }) => type === 'document' && source);
    await Promise.all(files.map(({ id }) => restoreDraft(id)));
  } catch (failure) {
    rootLogger.error('Drafts could not be read', failure);
  } finally {
    followDrafts();
  }
}
