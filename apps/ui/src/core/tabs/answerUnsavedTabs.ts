import type { ClosingDraft, PanelTab, UnsavedSaveAck } from '@pelmor/contract';
import { bridge } from '../bridge';
import { closingWorkSettled } from '../drafts/finishBeforeClosing';
import { copyWaitingDrafts } from '../drafts/keepDrafts';
import { draftOf, hasLoadedText, setLoadedText } from '../drafts/openTexts';
import { allTabs, type SaveOutcome } from '../drafts/tabDrafts';
import { useEditorStore } from '../drafts/useEditorStore';
import { rootLogger } from '../log/Logger';
import { getTabFolders } from './getTabFolders';
import { tabTypes } from './tabTypes';

/** A save that takes longer may hang, and the user decides about its tab. */
const LONGEST_SAVE_MS = 10_000;
/** A save is several calls, each of which may be slow. Silent from then on, what the core asked for counts as not saved. */
const SILENT_AFTER_MS = 20_000;
/** Well below the time after which the core gives up a silent page. */
const SIGN_EVERY_MS = 1000;

async function flushedTabs(): Promise<PanelTab[]> {
  const tabs = await allTabs();
  await Promise.all(tabs.map((tab) => tabTypes[tab.type].drafts?.flush?.(tab)));
  return tabs;
}

const isUnsaved = (tab: PanelTab): boolean => tabTypes[tab.type].drafts?.has(tab) ?? false;

/** As the user is asked about them: those of one name, perhaps of two projects, with their folders. */
function namesOf(tabs: PanelTab[]): string[] {
  const folders = getTabFolders(tabs);
  return tabs.map(({ id, title }) => (folders.has(id) ? `${title} (${folders.get(id)})` : title));
}

/** Without those whose save is just ending. */
async function titlesToAskAbout(): Promise<string[]> {
  const tabs = await flushedTabs();
  // A save changes the text that a draft rests on: the copy from before would be taken for older than its file.
  const settled = Promise.all([copyWaitingDrafts(), closingWorkSettled().then(copyWaitingDrafts)]);
  await Promise.race([settled, new Promise((resolve) => setTimeout(resolve, LONGEST_SAVE_MS))]);
  return namesOf(tabs.filter(isUnsaved));
}

async function save(tab: PanelTab, background: boolean): Promise<SaveOutcome> {
  try {
    return (await tabTypes[tab.type].drafts?.save(tab, { background })) ?? 'saved';
  } catch (failure) {
    rootLogger.error('Failed to save tab:', tab.title, failure);
    return 'failed';
  }
}

/** Saves for the core, before files change or a window closes. Whatever isn't saved is named. */
async function saveFor(paths: string[], includeUntitled: boolean): Promise<UnsavedSaveAck> {
  const unsaved = (await flushedTabs()).filter(isUnsaved);
  const named = unsaved.filter(({ source }) =>
    paths.length > 0 ? source !== null && paths.includes(source) : source !== null,
  );
  const outcomes = await Promise.all(named.map((tab) => save(tab, true)));
  const failed = namesOf(named.filter((_, index) => outcomes[index] !== 'saved'));
  if (!includeUntitled || paths.length > 0) return { cancelled: false, failed };
  // One after the other: each may ask for a path.
  for (const tab of unsaved.filter(({ source }) => source === null)) {
    const outcome = await save(tab, false);
    if (outcome === 'cancelled') return { cancelled: true, failed };
    if (outcome !== 'saved') failed.push(tab.title);
  }
  return { cancelled: false, failed };
}

/** The user answered "Save" about a closing tab. The core brings the draft, since this page may never have shown it. */
async function saveClosing({ tab, text, loadedHash }: ClosingDraft): Promise<UnsavedSaveAck> {
  if (draftOf(tab.id) === undefined && !hasLoadedText(tab.id)) {
    setLoadedText(tab.id, tab.source ? null : '', loadedHash);
    useEditorStore.getState().setUnsaved(tab.id, text);
  }
  const outcome = await save(tab, false);
  // What was typed while the save ran would go with the tab.
  const isSaved = outcome === 'saved' && draftOf(tab.id) === undefined;
  return { cancelled: outcome === 'cancelled', failed: isSaved ? [] : [tab.title] };
}

/** Answers the core's questions about unsaved tabs. Without an answer the core takes it that there may be some. */
export function answerUnsavedTabs(): void {
  bridge.ipc.on('files:queryUnsavedTabs', async (_event, requestId) => {
    const sign = setInterval(() => bridge.files.replyUnsavedTabs(requestId, null), SIGN_EVERY_MS);
    const titles = await titlesToAskAbout().finally(() => clearInterval(sign));
    bridge.files.replyUnsavedTabs(requestId, titles);
  });
  bridge.files.onSaveUnsavedForPaths(async (requestId, paths, { includeUntitled = false, closing }) => {
    const saving = closing ? saveClosing(closing) : saveFor(paths, includeUntitled);
    const sign = setInterval(() => bridge.files.acknowledgeUnsavedSaved(requestId, null), SIGN_EVERY_MS);
    setTimeout(() => clearInterval(sign), SILENT_AFTER_MS);
    const result = await saving.finally(() => clearInterval(sign));
    bridge.files.acknowledgeUnsavedSaved(requestId, result);
  });
}
