import { join } from 'node:path';
import { type HistoryExport, historyChannels } from '@pelmor/contract';
import { refuseLinkOut } from '@pelmor/engine/node';
import { checkedName, createUniqueDocument } from '../disk/uniqueNames';
import { registerChannels } from '../ipc/registerChannels';
import { messageOf } from '../log/appLogger';
import { getUserSettings } from '../settings/userSettings';
import { HistoryFolder } from './HistoryFolder';

const historyOf = (project: string) => new HistoryFolder(project, getUserSettings().history.retention_days);

async function finishAll(changes: Promise<void>[]): Promise<void> {
  for (const change of await Promise.allSettled(changes))
    if (change.status === 'rejected') throw change.reason;
}

async function exportDocuments(project: string, folders: string[], documents: HistoryExport[]) {
  const folder = join(project, 'Exports', ...folders.map(checkedName));
  let written = 0;
  try {
    for (const { day, name, text } of documents) {
      const dayFolder = join(folder, checkedName(day));
      await refuseLinkOut(project, dayFolder);
      await createUniqueDocument(dayFolder, name, text);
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
      await finishAll((await history.list()).map((name) => history.clearListed(name)));
    },
    'history:delete': (_event, project, idsByDocument) =>
      finishAll(idsByDocument.map(([document, ids]) => historyOf(project).remove(document, new Set(ids)))),
    'history:export': (_event, ...given) => exportDocuments(...given),
  });
}
