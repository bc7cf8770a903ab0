/*
 * Reads history through the readers into the shared store, and deletes it through the bridge.
 * Reads may overlap, so after waiting each load checks that its answer is still wanted: by
 * document path for the file panel, by load number for the project. Failures end here as toasts or
 * messages, and callers get a promise that still resolves. Deletions go through `clearEntries`,
 * which changes the store only after the files.
 */
import { type HistoryEntry, messageOf } from '@pelmor/contract';
import { toast } from 'sonner';
import { bridge } from '../../bridge';
import { showFailure } from '../../elements/showFailure';
import { cachedProject } from '../../project/useAppState';
import { countEntries } from '../entries/formatting';
import { readBodiesWhenIdle } from '../entries/outlines';
import { newestFirst, readAllHistory, readHistoryFile } from '../entries/readHistory';
import { useHistoryStore } from '../useHistoryStore';

const store = useHistoryStore.getState;

/**
 * The fixed id makes repeated warnings replace one another instead of piling up.
 */
const warnOfUnread = (failure: unknown): void =>
  void toast.warning('History could not be read', {
    id: 'history-not-read',
    description: messageOf(failure),
  });

async function readOrWarn(reading: Promise<HistoryEntry[]>): Promise<HistoryEntry[]> {
  try {
    return await reading;
  } catch (failure) {
    warnOfUnread(failure);
    return [];
  }
}

/** Reads and appends are answered in the order of one queue, so the answer lacks no entry that the store has. */
export async function loadDocumentHistory(project: string, document: string): Promise<void> {
  // Empties the list only on a change of document. A reload of the same one keeps the old entries
  // visible until the answer is in.
  if (store().currentFilePath !== document) store().setEntries(document, []);
  const entries = await readOrWarn(readHistoryFile(project, document));
  if (store().currentFilePath === document) store().setEntries(document, entries);
}

let lastLoad = 0;

export async function loadProjectHistory(project: string | null): Promise<void> {
  const load = ++lastLoad;
  // Entries are compared as objects. If the store holds A and B here and C is recorded during the
  // read, only C counts as new and is merged with the entries read.
  const before = new Set(store().allEntries);
  store().setAllEntriesLoading(true);
  const read = project ? await readOrWarn(readAllHistory(project, warnOfUnread)) : [];
  // An outdated load leaves the loading flag alone, since the newer load still needs it.
  // `setAllEntries` switches it off.
  if (load !== lastLoad) return;
  const recordedMeanwhile = store().allEntries.filter((entry) => !before.has(entry));
  store().setAllEntries(recordedMeanwhile.length > 0 ? newestFirst([...recordedMeanwhile, ...read]) : read);
  void readBodiesWhenIdle(read, () => load === lastLoad);
}

/** After a failure both lists show what the files still hold. */
export async function clearEntries(
  project: string,
  clearing: Promise<void>,
  isCleared: (entry: HistoryEntry) => boolean,
): Promise<void> {
  try {
    await clearing;
    store().removeEntries(isCleared);
  } catch (failure) {
    const { currentFilePath } = store();
    if (project === cachedProject())
      await Promise.all([
        loadProjectHistory(project),
        currentFilePath && loadDocumentHistory(project, currentFilePath),
      ]);
    // Counted after the reload: if three were to go and one is still there, the message names one.
    const left = store().allEntries.filter(isCleared).length;
    showFailure(left > 0 ? `${countEntries(left)} could not be cleared` : 'Not all history was cleared')(
      failure,
    );
  }
}

export function deleteHistoryEntries(project: string, entries: HistoryEntry[]): Promise<void> {
  // The bridge takes pairs of document and ids: entries 1 and 2 of a.pelm and 3 of b.pelm become
  // two pairs.
  const idsByDocument = new Map<string, string[]>();
  for (const { id, filePath = '' } of entries) {
    if (!idsByDocument.has(filePath)) idsByDocument.set(filePath, []);
    idsByDocument.get(filePath)?.push(id);
  }
  const ids = new Set(entries.map(({ id }) => id));
  return clearEntries(project, bridge.history.delete(project, [...idsByDocument]), ({ id }) => ids.has(id));
}
