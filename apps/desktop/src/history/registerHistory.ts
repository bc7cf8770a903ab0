/*
 * Answers the history channels by passing each call to a `HistoryFolder` for the given project,
 * with the retention setting looked up at that moment. Exports take another way: they are written
 * as separate documents below the project's "Exports" folder, grouped by day, and don't touch the
 * stored history.
 */
import { join } from 'node:path';
import { type HistoryExport, historyChannels } from '@pelmor/contract';
import { refuseLinkOut } from '@pelmor/engine/node';
import { checkedName, createUniqueDocument } from '../disk/uniqueNames';
import { registerChannels } from '../ipc/registerChannels';
import { messageOf } from '../log/appLogger';
import { getUserSettings } from '../settings/userSettings';
import { HistoryFolder } from './HistoryFolder';

/**
 * A new object for each call doesn't disturb the order of changes, because they queue by the
 * folder's path.
 */
const historyOf = (project: string) => new HistoryFolder(project, getUserSettings().history.retention_days);

async function finishAll(changes: Promise<void>[]): Promise<void> {
  // Waits for every change before it throws the first failure; `Promise.all` would answer while
  // others were still writing.
  for (const change of await Promise.allSettled(changes))
    if (change.status === 'rejected') throw change.reason;
}

/** Documents of one second are all numbered: "a.pelm" would sort behind "a 1.pelm", and be sent after it. */
function numberedNames(documents: HistoryExport[]): string[] {
  const counts = new Map<string, number>();
  const keyOf = ({ day, name }: HistoryExport) => `${day}/${name}`;
  // Counted in full first, since the total sets the width: ten documents become "a 01" to "a 10",
  // and a single one keeps its plain name.
  for (const document of documents) counts.set(keyOf(document), (counts.get(keyOf(document)) ?? 0) + 1);
  const numbers = new Map<string, number>();
  return documents.map((document) => {
    const key = keyOf(document);
    const count = counts.get(key) ?? 1;
    const number = (numbers.get(key) ?? 0) + 1;
    numbers.set(key, number);
    return count === 1
      ? document.name
      : `${document.name} ${String(number).padStart(String(count).length, '0')}`;
  });
}

async function exportDocuments(project: string, folders: string[], documents: HistoryExport[]) {
  // Outside the `try`, so a refused name fails the call before anything is written.
  const folder = join(project, 'Exports', ...folders.map(checkedName));
  const names = numberedNames(documents);
  // Declared out here so that a failure halfway still reports how many documents were written.
  let written = 0;
  try {
    for (const [index, { day, name, text }] of documents.entries()) {
      const dayFolder = join(folder, checkedName(day));
      await refuseLinkOut(project, dayFolder);
      await createUniqueDocument(dayFolder, names[index] ?? name, text);
      written++;
    }
    return { folder, written };
  } catch (failure) {
    return { folder, written, problem: messageOf(failure) };
  }
}

export function registerHistory(): void {
  registerChannels(historyChannels, {
    'history:read': (_event, project, document) => historyOf(project).read(document),
    'history:list': (_event, project) => historyOf(project).list(),
    'history:readListed': (_event, project, name) => historyOf(project).readListed(name),
    'history:offerListed': async ({ page }, project, name) => {
      const file = await historyOf(project).readUnparsed(name);
      return file && { address: page.offerBytes(file.bytes), cutoff: file.cutoff };
    },
    'history:readOutlines': (_event, project, names) => historyOf(project).readOutlines(names),
    'history:append': (_event, project, document, entry) => historyOf(project).append(document, entry),
    'history:clear': (_event, project, document) => historyOf(project).remove(document),
    'history:clearAll': async (_event, project) => {
      const history = historyOf(project);
      // The files stay, each with an empty list.
      await finishAll((await history.list()).map((name) => history.clearListed(name)));
    },
    'history:delete': (_event, project, idsByDocument) =>
      finishAll(idsByDocument.map(([document, ids]) => historyOf(project).remove(document, new Set(ids)))),
    'history:export': (_event, ...given) => exportDocuments(...given),
  });
}
