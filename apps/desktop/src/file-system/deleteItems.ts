/*
 * Moves files and folders to the trash once the user has agreed, and keeps tabs, autosaves and the
 * page in step. Both exported functions differ in how they ask and then run the same sequence:
 * save typed text, trash, clear the tree cache, close tabs, tell the page. If any typed text can't
 * be saved, the sequence stops before anything is trashed.
 */
import type { FileContextTarget } from '@pelmor/contract';
import { pathInside } from '@pelmor/engine/node';
import type { IpcEvent } from '@pelmor/shell';
import { appLogger } from '../log/appLogger';
import { askAbout, askerOf } from '../windows/askAbout';
import { deleteAutosave } from '../windows/autosave';
import { layoutsOf, panelsOf, removeTabFromPanel } from '../windows/layout';
import { saveUnsavedForPaths } from '../windows/unsavedTabs';
import { windowManager } from '../windows/windowManager';
import { clearFileTreeCache } from './fileTree';
import { confirmDelete, confirmDeleteOne, describeTrashed, logDelete, trashEach } from './trashFiles';

/** Tabs of what is gone would only show an error; every window that has one loses it. */
async function closeTabsOf({ path }: FileContextTarget): Promise<void> {
  for (const { id, state } of windowManager.getAllWindows()) {
    if (!state) continue;
    let hasChanged = false;
    for (const layout of layoutsOf(state)) {
      for (const panel of panelsOf(layout)) {
        // `filter` makes a list of its own, so removing tabs from the panel in the loop below
        // can't make it skip one.
        const gone = panel.tabs.filter(({ source }) => source && pathInside(path, source) !== undefined);
        for (const tab of gone) {
          removeTabFromPanel(layout, panel.id, tab.id);
          await deleteAutosave(tab.id);
        }
        hasChanged ||= gone.length > 0;
      }
    }
    // Saved once per window, after all its layouts are done, and only if a tab was closed.
    if (hasChanged) await windowManager.saveWindowState(id);
  }
}

/** What is typed but not saved goes to the trash with its file. Gives back the titles of what couldn't be saved. */
async function saveBelow(targets: FileContextTarget[]): Promise<string[]> {
  const isBelow = (source: string) => targets.some(({ path }) => pathInside(path, source) !== undefined);
  // A file that is open in several panels or windows turns up once for each tab; the Set below
  // passes it on once.
  const open = windowManager
    .getAllWindows()
    .flatMap(({ state }) => (state ? layoutsOf(state) : []))
    .flatMap(panelsOf)
    .flatMap(({ tabs }) => tabs.flatMap(({ source }) => (source && isBelow(source) ? source : [])));
  // Without paths, everything would be saved.
  return open.length > 0 ? (await saveUnsavedForPaths([...new Set(open)])).failed : [];
}

async function tellUndeleted(event: IpcEvent, message: string, detail: string): Promise<void> {
  await askAbout(askerOf(event), { type: 'error', buttons: ['OK'], title: 'Error', message, detail });
}

async function deleteConfirmed(
  event: IpcEvent,
  targets: FileContextTarget[],
  isList: boolean,
): Promise<void> {
  const { page } = event;
  const paths = targets.map(({ path }) => path);
  // Has to run before `trashEach`: afterwards there would be no file left in its place to take the
  // typed text.
  const unsaved = await saveBelow(targets);
  // Returns before `file:delete-start` is sent, so the page has no progress to end.
  if (unsaved.length > 0) {
    const detail = `What you typed into ${unsaved.join(', ')} could not be saved. Save or close it first.`;
    return tellUndeleted(event, 'Nothing was deleted.', detail);
  }
  if (isList) appLogger.info('filesystem', `Bulk delete: ${targets.length} items`, { paths });
  else for (const target of targets) logDelete(target);
  page.send('file:delete-start');
  const { deleted, failures } = await trashEach(targets, true);
  // Comes before the events below, so a page that asks for the tree on hearing one doesn't get a
  // cached level that still shows the deleted items.
  clearFileTreeCache();
  // Goes through what was really trashed, not through `targets`: tabs of an item that stayed
  // remain open.
  for (const target of deleted) {
    await closeTabsOf(target);
    page.send(target.type === 'folder' ? 'directory:delete' : 'file:delete', target);
  }
  // Always sent: the page shows its progress until then.
  if (isList) page.send('file:bulk-delete-complete', { count: deleted.length });
  else page.send('file:delete-complete');
  // Shown after the completion event, because the dialog is awaited and the page's progress would
  // otherwise last until the user closes it.
  if (failures.length > 0) {
    const message =
      failures.length === 1 ? 'An item was not deleted.' : `${failures.length} items were not deleted.`;
    await tellUndeleted(event, message, failures.join('\n'));
  }
}

/** One item, from its own menu. */
export async function deleteItem(event: IpcEvent, target: FileContextTarget): Promise<void> {
  if (await confirmDeleteOne(askerOf(event), target)) await deleteConfirmed(event, [target], false);
}

/** The chosen items of the tree. */
export async function bulkDeleteItems(event: IpcEvent, targets: FileContextTarget[]): Promise<void> {
  const [first] = targets;
  // An empty choice ends here, without a question or an event.
  if (!first) return;
  const isOne = targets.length === 1;
  const agreed = await confirmDelete(
    askerOf(event),
    `Are you sure you want to delete ${isOne ? `"${first.name}"` : 'these items'}?`,
    isOne ? 'It will be moved to trash.' : describeTrashed(targets),
    true,
  );
  // A single item chosen in the tree still counts as a list, so the page gets
  // `file:bulk-delete-complete` with a count of 1.
  if (agreed) await deleteConfirmed(event, targets, true);
}
