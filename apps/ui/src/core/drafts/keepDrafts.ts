import { type ArrivedDraft, enqueue, hasDraftCopies, type PanelTab } from '@pelmor/contract';
import { toast } from 'sonner';
import { emitPluginEvent } from '../../plugins/pluginEvents';
import { bridge } from '../bridge';
import { cachedPanelTabs } from '../cache/cachedTabs';
import { rootLogger } from '../log/Logger';
import { loadedHash, restoredCursors, setLoadedText, textEditorOf } from './openTexts';
import { allTabs } from './tabDrafts';
import { textPieces } from './textPieces';
import { useEditorStore } from './useEditorStore';

const draftNow = (tabId: string): string | undefined => useEditorStore.getState().unsaved[tabId];

/**
 * So soon that a crash takes less than a second of typing; large texts wait longer, so that hardly more than a megabyte
 * a second is written.
 */
const delayOf = (text: string): number => Math.min(400 + text.length / 1000, 10_000);

const timers = new Map<string, ReturnType<typeof setTimeout>>();

/** Has the core copy a draft soon. No debounce: a user who types without a pause is safe as well. */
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

const copying = new Map<string, AbortController>();
const queueOf = (tabId: string): string => `copy of ${tabId}`;

function copyDraft(tabId: string): Promise<void> {
  cancelCopy(tabId);
  return enqueue(queueOf(tabId), async () => {
    const ended = new AbortController();
    copying.set(tabId, ended);
    await sendDraft(tabId, ended.signal)
      .catch((failure) => reportFailure(tabId, failure))
      .finally(() => copying.delete(tabId));
  });
}

async function sendDraft(tabId: string, ended: AbortSignal): Promise<void> {
  const hash = await loadedHash(tabId);
  const draft = draftNow(tabId);
  if (draft === undefined) return;
  const cursor = textEditorOf(tabId)?.cursor?.();
  for (const { text, ...piece } of textPieces(draft)) {
    // What ended may be saved by now, and must not come back.
    if (ended.aborted) return;
    const sent = bridge.autosave.save(tabId, text, { loadedHash: hash, cursor }, piece);
    // The core queues these calls, so nobody waits until the copy is written.
    if (piece.isLast) sent.then(() => notifyPlugins(tabId)).catch((failure) => reportFailure(tabId, failure));
    else await sent;
  }
}

function notifyPlugins(tabId: string): void {
  const tab = cachedPanelTabs('main').tabs.find(({ id }) => id === tabId);
  if (tab && !tab.source) emitPluginEvent('file:saved', { filePath: tabId, tabId });
}

async function reportFailure(tabId: string, failure: Error): Promise<void> {
  const isOpen = (await allTabs()).some(({ id }) => id === tabId);
  if (!isOpen || draftNow(tabId) === undefined) return;
  rootLogger.error('A draft could not be kept', failure);
  toast.error('Unsaved changes have no copy', {
    id: 'draft-without-copy',
    description: `Save them, or a crash would lose them. ${failure.message}`,
  });
}

/** Before the user is asked about drafts: a copy made later could outlive the answer. */
export const copyWaitingDrafts = async (): Promise<void> => {
  const waiting = [...timers.keys()].map(copyDraft);
  await Promise.all([...waiting, ...[...copying.keys()].map((id) => enqueue(queueOf(id), async () => {}))]);
};

function followDrafts(): void {
  useEditorStore.subscribe(({ unsaved }, { unsaved: before }) => {
    if (unsaved === before) return;
    for (const id of Object.keys(unsaved)) if (unsaved[id] !== before[id]) copyDraftSoon(id);
    for (const id of Object.keys(before)) {
      if (id in unsaved) continue;
      cancelCopy(id);
      copying.get(id)?.abort();
      // At once: after a crash, an older text must not come back over a newer file.
      void bridge.autosave.delete(id);
    }
  });
}

async function restoreDraft({ id: tabId, source }: PanelTab): Promise<void> {
  const { content, ...origin } = await bridge.autosave.load(tabId);
  // An untitled document without a text has nothing that could be lost.
  if (content !== null && (source || content !== '')) takeDraft({ tabId, text: content, ...origin });
}

function takeDraft({ tabId, text, loadedHash: hash, cursor }: ArrivedDraft): void {
  // Which text that hash belongs to shows when the tab is compared with its file.
  if (hash) setLoadedText(tabId, null, hash);
  if (cursor !== undefined) restoredCursors.set(tabId, cursor);
  useEditorStore.getState().setUnsaved(tabId, text);
}

/**
 * The core keeps a copy of every draft, so that it outlives the page. All come back before the first paint, also those
 * of tabs that don't show yet: a window that closes asks only about drafts that its page has.
 */
export async function keepDrafts(): Promise<void> {
  try {
    await Promise.all((await allTabs()).filter(hasDraftCopies).map(restoreDraft));
  } catch (failure) {
    rootLogger.error('Drafts could not be read', failure);
  } finally {
    followDrafts();
    bridge.ipc.on('drafts:arrived', (_event, drafts) => drafts.forEach(takeDraft));
  }
}
