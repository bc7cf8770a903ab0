import { readJsonOrSetAside } from '../storage/jsonFile';
import { deleteAutosave, listAutosaveIds, readAutosave, writeAutosave } from '../windows/autosave';
import { isValidAppState, toAppState } from '../windows/defaultState';
import { tabsWithDrafts } from '../windows/layout';
import { windowFiles } from '../windows/windowFiles';
import { windowManager } from '../windows/windowManager';
import { createNewDocumentTab } from './createNewDocumentTab';

/** Removes drafts whose tabs were closed. Where a damaged state may have lost the tabs, they reopen as untitled ones. */
export async function cleanUpAutosaves(): Promise<void> {
  const drafts = await listAutosaveIds();
  if (drafts.length === 0) return;
  const states = windowManager.getAllWindows().flatMap(({ state }) => state ?? []);
  let isDamaged = false;
  for (const id of windowFiles.savedIds()) {
    const saved = await readJsonOrSetAside(windowFiles.state(id));
    isDamaged ||= !isValidAppState(saved);
    states.push(toAppState(saved));
  }
  const held = new Set(states.flatMap(tabsWithDrafts).map(({ id }) => id));
  const orphans = drafts.filter((id) => !held.has(id));
  if (isDamaged || windowFiles.hasUnreadable()) for (const id of orphans) await reopenUntitled(id);
  else await Promise.all(orphans.map(deleteAutosave));
}

async function reopenUntitled(id: string): Promise<void> {
  const untitled = { id, source: null };
  // Only the lost tab knew whether it had a file; the origin in the copy shows it.
  const ofFile = await readAutosave({ id, source: 'unknown' });
  if (ofFile?.loadedHash !== undefined || ofFile?.cursor !== undefined) await writeAutosave(untitled, ofFile);
  if ((await readAutosave(untitled))?.text.trim()) await createNewDocumentTab(null, id);
}
