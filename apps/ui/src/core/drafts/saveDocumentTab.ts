import { enqueue, type PanelTab } from '@pelmor/contract';
import { toast } from 'sonner';
import { emitPluginEvent } from '../../plugins/pluginEvents';
import { bridge } from '../bridge';
import { updateCachedContent } from '../cache/cachedTabs';
import { cacheKeys } from '../cache/cacheKeys';
import { refresh } from '../cache/refresh';
import { commitFocusedField } from '../focus/commitFocusedField';
import { boundBridge } from '../project/boundBridge';
import { finishBeforeClosing } from './finishBeforeClosing';
import { compareWithFile, settleChangedFile } from './followFiles';
import { copyDraftSoon } from './keepDrafts';
import { draftOf, loadedHash, loadedText, setLoadedText } from './openTexts';
import { allTabs, type SaveOutcome, type TabDrafts } from './tabDrafts';
import { PIECE_LENGTH, textPieces } from './textPieces';
import { useEditorStore } from './useEditorStore';

const LOCKED_TOAST = { id: 'project-lock-save-blocked' };
const failureToast = (tabId: string): string => `unsaved-${tabId}`;

async function write(tab: PanelTab, text: string): Promise<string | null> {
  // Its path or its id says where the text belongs, whichever project shows.
  const { files } = boundBridge();
  const { id, source } = tab;
  const hash = source ? await loadedHash(id) : undefined;
  if (!source || text.length <= PIECE_LENGTH) return files.write(source, text, id, hash);
  for (const { text: piece, isFirst, isLast } of textPieces(text)) {
    await files.appendChunk(source, piece, isFirst, isLast, hash);
  }
  return source;
}

async function saveDraft(tab: PanelTab, draft: string, background: boolean): Promise<SaveOutcome> {
  const { id, source } = tab;
  if (source && (await bridge.project.isPathInsideLocked(source))) {
    if (!background) toast.info('Project is locked — changes not saved.', LOCKED_TOAST);
    return 'refused';
  }
  if (background && source && !(await bridge.files.stat(source)).exists) {
    const now = (await allTabs()).find((listed) => listed.id === id);
    if (now && now.source !== source) return saveDraft(now, draft, background);
    // Perhaps on purpose, so only the user brings it back.
    throw new Error('Its file has been deleted. Save it to have the file back.');
  }
  const path = await write(tab, draft);
  if (path === null) return 'cancelled';

  toast.dismiss(failureToast(id));
  setLoadedText(id, draft);
  settleChangedFile(id);
  updateCachedContent(id, draft);
  // What was typed meanwhile isn't in the file.
  const { unsaved, clearUnsaved } = useEditorStore.getState();
  if (unsaved[id] === draft) clearUnsaved(id);
  else copyDraftSoon(id);
  emitPluginEvent('file:saved', { filePath: path, tabId: id });
  // The watcher is silent about this window's own saves.
  void refresh(cacheKeys.linkedBlock());
  if (!source) await refresh(cacheKeys.panelTabs(), cacheKeys.fileTree());
  return 'saved';
}

/** A user who saves an empty new document wants a file for it, and one whose file was deleted wants it back. */
async function textWithoutFile({ id, source }: PanelTab): Promise<string | undefined> {
  if (!source) return '';
  return (await bridge.files.stat(source)).exists ? undefined : loadedText(id);
}

/** The one path from a tab's draft to its file: by key, by auto-save, on closing a tab or a window. */
const save = ({ id, ...known }: PanelTab, { background }: { background: boolean }): Promise<SaveOutcome> =>
  enqueue(id, async () => {
    // Its file may have moved since the tab was listed.
    const tab = (await allTabs()).find((listed) => listed.id === id) ?? { id, ...known };
    try {
      const draft = draftOf(id) ?? (background ? undefined : await textWithoutFile(tab));
      if (draft === undefined) return 'saved';
      return await saveDraft(tab, draft, background);
    } catch (failure) {
      if ((failure as { code?: string }).code === 'FILE_CHANGED') {
        await compareWithFile(tab);
        if (draftOf(id) === undefined) return 'saved';
      }
      toast.error(`${tab.title} is not saved`, {
        id: failureToast(id),
        description: (failure as Error).message,
      });
      return 'failed';
    }
  });

export const documentDrafts: TabDrafts = {
  has: ({ id }) => draftOf(id) !== undefined,
  flush: async () => commitFocusedField(),
  save,
};

/** Saves a document in the background, whichever panel or project its tab is in. One without a file stays a draft. */
export async function saveTabById(tabId: string): Promise<SaveOutcome> {
  const tab = (await allTabs()).find(({ id }) => id === tabId);
  return tab?.type === 'document' && tab.source
    ? finishBeforeClosing(save(tab, { background: true }))
    : 'refused';
}
