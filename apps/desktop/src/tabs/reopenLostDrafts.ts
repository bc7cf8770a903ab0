import type { ShellWindow } from '@pelmor/shell';
import { appLogger, messageOf } from '../log/appLogger';
import { readJsonOrSetAside } from '../storage/jsonFile';
import { deleteAutosave, listAutosaveIds, readAutosave, writeAutosave } from '../windows/autosave';
import { toAppState } from '../windows/defaultState';
import { tabsWithDrafts } from '../windows/layout';
import { windowFiles } from '../windows/windowFiles';
import { windowManager } from '../windows/windowManager';
import { createNewDocumentTab } from './createNewDocumentTab';

/** Drafts whose tab no window state has come back as untitled documents. */
async function reopenLostDrafts(window: ShellWindow | null): Promise<void> {
  const drafts = await listAutosaveIds();
  if (drafts.length === 0) return;
  const states = await Promise.all(
    windowFiles.savedIds().map(async (id) => toAppState(await readJsonOrSetAside(windowFiles.state(id)))),
  );
  const held = new Set(states.flatMap(tabsWithDrafts).map(({ id }) => id));
  for (const id of drafts) if (!held.has(id)) await reopenUntitled(window, id);
}

async function reopenUntitled(window: ShellWindow | null, id: string): Promise<void> {
  const untitled = { id, source: null };
  // Only the lost tab knew whether it had a file; the origin in the copy shows it.
  const ofFile = await readAutosave({ id, source: 'unknown' });
  if (ofFile?.loadedHash !== undefined || ofFile?.cursor !== undefined) await writeAutosave(untitled, ofFile);
  if ((await readAutosave(untitled))?.text.trim()) await createNewDocumentTab(window, id);
  else await deleteAutosave(id);
}

/** Done once, in the first window and before its page loads: a page reads the drafts of its tabs only then. */
export function reopenLostDraftsAtStart(): void {
  let isDone = false;
  windowManager.onStateReady(async (id) => {
    if (isDone) return;
    isDone = true;
    await reopenLostDrafts(windowManager.getWindow(id)).catch((failure) =>
      appLogger.warn('state', 'Lost drafts could not be reopened', messageOf(failure)),
    );
  });
}
