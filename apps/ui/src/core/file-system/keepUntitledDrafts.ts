/*
 * Watches the editor store and, once a document has been quiet for a second, passes its unsaved
 * text to the core. Each document has its own timer, so typing in one doesn't delay another.
 */
import { emitPluginEvent } from '../../plugins/pluginEvents';
import { bridge } from '../bridge';
import { loadedText } from '../editors/openTexts';
import { useEditorStore } from '../editors/useEditorStore';
import { rootLogger } from '../log/Logger';
import { allTabs } from '../tabs/tabDrafts';

const QUIET_MS = 1000;

async function keepCopy(tabId: string): Promise<void> {
  // Read when the timer fires, so the copy holds the latest text.
  const text = useEditorStore.getState().unsaved[tabId];
  // Everything typed was taken back.
  if (text === undefined && loadedText(tabId) === '') await bridge.autosave.delete(tabId);
  if (text === undefined) return;
  const tab = (await allTabs()).find(({ id }) => id === tabId);
  // Tabs that have closed or have a file are left alone.
  if (tab?.type !== 'document' || tab.source) return;
  await bridge.autosave.save(tabId, text);
  emitPluginEvent('file:saved', { filePath: tabId, tabId });
}

/** The core keeps a copy of what is typed into documents without a file, so that it outlives the page. */
export function keepUntitledDrafts(): void {
  const timers = new Map<string, ReturnType<typeof setTimeout>>();
  useEditorStore.subscribe(({ unsaved }, { unsaved: before }) => {
    if (unsaved === before) return;
    // Both key sets are needed, since a draft that ended is missing from the new one.
    for (const id of new Set([...Object.keys(unsaved), ...Object.keys(before)])) {
      if (unsaved[id] === before[id]) continue;
      // Changes at 0, 400 and 800 ms lead to one copy, at 1800 ms.
      clearTimeout(timers.get(id));
      timers.set(
        id,
        setTimeout(() => {
          timers.delete(id);
          keepCopy(id).catch((failure) => rootLogger.error('A draft could not be kept', failure));
        }, QUIET_MS),
      );
    }
  });
}
