/*
 * Saves a document tab's draft through the core and tells the tabs' code how it ended. The draft
 * lives in the editor store and leaves it only after a successful write, so a refused or cancelled
 * save keeps it.
 */
import type { PanelTab } from '@pelmor/contract';
import { toast } from 'sonner';
import { bridge } from '../bridge';
import { cacheKeys } from '../cache/cacheKeys';
import { refresh } from '../cache/refresh';
import { useEditorStore } from '../editors/useEditorStore';
import type { SaveOutcome, TabDrafts } from '../tabs/tabDrafts';

const LOCKED_TOAST = { id: 'project-lock-save-blocked' };

async function save(tab: PanelTab, { background }: { background: boolean }): Promise<SaveOutcome> {
  const draft = useEditorStore.getState().unsaved[tab.id];
  if (draft === undefined) return 'saved';
  if (tab.source && (await bridge.project.isPathInsideLocked(tab.source))) {
    // A fixed toast id keeps repeated attempts from piling up messages.
    if (!background) toast.info('Project is locked — changes not saved.', LOCKED_TOAST);
    return 'refused';
  }
  const path = await bridge.files.write(tab.source, draft, tab.id);
  if (path === null) return 'cancelled';
  // What was typed meanwhile isn't in the file.
  const { unsaved, clearUnsaved } = useEditorStore.getState();
  if (unsaved[tab.id] === draft) clearUnsaved(tab.id);
  // A tab without a source gained a file, so the tree is refreshed too.
  await refresh(cacheKeys.panelTabs(), ...(tab.source ? [] : [cacheKeys.fileTree()]));
  return 'saved';
}

export const documentDrafts: TabDrafts = {
  has: ({ id }) => useEditorStore.getState().unsaved[id] !== undefined,
  save,
};
