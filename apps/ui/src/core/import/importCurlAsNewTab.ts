import type { Editor } from '@tiptap/core';
import { curlImporters } from '../../plugins/curlRegistries';
import { pasteOrchestrator } from '../editors/pelmor/paste/pasteOrchestrator';
import { usePelmorEditorStore } from '../editors/pelmor/usePelmorEditorStore';
import { rememberPlace } from '../focus/rememberPlace';
import { extensionLogger } from '../log/Logger';
import { type AddedTab, addPanelTab, closeTab } from '../tabs/panelTabs';

/** Only for a tab that was closed or left before it showed; a slow machine has time enough. */
const EDITOR_TIMEOUT_MS = 30_000;

/** A tab in the background has its editor once the user goes there. */
function editorOfTab({ tabId, isShown }: AddedTab): Promise<Editor> {
  return new Promise((resolve, reject) => {
    const giveUp = () => {
      stop();
      reject(new Error('The curl command was not imported, because its new tab did not open.'));
    };
    const timer = isShown ? setTimeout(giveUp, EDITOR_TIMEOUT_MS) : undefined;
    const look = () => {
      const { editor } = usePelmorEditorStore.getState();
      if (editor?.storage.tabId !== tabId) return;
      stop();
      clearTimeout(timer);
      resolve(editor);
    };
    const stop = usePelmorEditorStore.subscribe(look);
    look();
  });
}

/** Opens a new document with the request of a curl command. Rejects with a sentence for the user when none results. */
export async function importCurlAsNewTab(
  title: string,
  curl: string,
  place = rememberPlace(),
): Promise<void> {
  const name = title.endsWith('.pelm') ? title : `${title}.pelm`;
  const tab = { id: crypto.randomUUID(), type: 'document', title: name, source: null } as const;
  const editor = await editorOfTab(await addPanelTab({ panelId: 'main', tab, place }));
  for (const importer of [...curlImporters]) {
    try {
      if (await importer(curl, editor)) return;
    } catch (failure) {
      extensionLogger.error('A curl importer failed:', failure);
    }
  }
  if (pasteOrchestrator.handlePatternText(editor.view, curl)) return;
  // Every further try would leave another empty tab.
  await closeTab({ panelId: 'main', tabId: tab.id });
  throw new Error(
    'No plugin could read the curl command. Check it, and that the REST API plugin is enabled.',
  );
}
