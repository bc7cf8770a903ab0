import type { PanelTab, UnsavedSaveAck } from '@pelmor/contract';
import { bridge } from '../bridge';
import { copyWaitingDrafts } from '../file-system/keepDrafts';
import { rootLogger } from '../log/Logger';
import { allTabs, type SaveOutcome } from '../tabs/tabDrafts';
import { tabTypes } from '../tabs/tabTypes';

const unsavedTabs = async (): Promise<PanelTab[]> =>
  (await allTabs()).filter((tab) => tabTypes[tab.type].drafts?.has(tab));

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
  const unsaved = await unsavedTabs();
  const named = unsaved.filter(({ source }) =>
    paths.length > 0 ? source !== null && paths.includes(source) : source !== null,
  );
  const outcomes = await Promise.all(named.map((tab) => save(tab, true)));
  const failed = named.filter((_, index) => outcomes[index] !== 'saved').map(({ title }) => title);
  if (!includeUntitled || paths.length > 0) return { cancelled: false, failed };
  // One after the other: each may ask for a path.
  for (const tab of unsaved.filter(({ source }) => source === null)) {
    const outcome = await save(tab, false);
    if (outcome === 'cancelled') return { cancelled: true, failed };
    if (outcome !== 'saved') failed.push(tab.title);
  }
  return { cancelled: false, failed };
}

/** Answers the core's questions about unsaved tabs. Without an answer the core takes it that there may be some. */
export function answerUnsavedTabs(): void {
  bridge.ipc.on('files:queryUnsavedTabs', async (_event, requestId) => {
    const tabs = await unsavedTabs();
    await copyWaitingDrafts();
    bridge.files.replyUnsavedTabs(
      requestId,
      tabs.map(({ title }) => title),
    );
  });
  bridge.files.onSaveUnsavedForPaths(async (requestId, paths, options) => {
    bridge.files.acknowledgeUnsavedSaved(requestId, await saveFor(paths, options.includeUntitled ?? false));
  });
}
