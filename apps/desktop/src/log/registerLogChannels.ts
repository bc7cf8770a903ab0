/*
 * Connects the log and the list of timed calls to the channels through which pages read, clear,
 * follow and export them. A page that subscribes first gets the entries so far as a batch and then
 * each new one, until it is destroyed.
 */
import { join } from 'node:path';
import type { LogEntry } from '@pelmor/contract';
import { logChannels, processChannels } from '@pelmor/contract';
import { writeFileAtomic } from '@pelmor/engine/node';
import { ipcActivityTracker } from '../ipc/ipcActivityTracker';
import { registerChannels } from '../ipc/registerChannels';
import { shell } from '../shell';
import { appLogger } from './appLogger';

export function registerLog(): void {
  registerLoggerIpc();
  registerProcessMonitorHandlers();
}

function registerLoggerIpc(): void {
  /** One listener a page, however often it subscribes. */
  const listeners = new Map<number, (entry: LogEntry) => void>();
  // The emitter removes a listener only by the same function, which is why the map keeps it.
  // Without an entry this does nothing, so it may run repeatedly.
  const unsubscribe = (pageId: number) => {
    const listener = listeners.get(pageId);
    if (listener) appLogger.off('log', listener);
    listeners.delete(pageId);
  };

  registerChannels(logChannels, {
    'logger:getLogs': () => appLogger.getLogs(),
    'logger:filterLogs': (_event, category?: string, level?: string, since?: number) =>
      appLogger.filterLogs(category, level, since),
    'logger:getStats': () => appLogger.getStats(),
    'logger:clearLogs': () => {
      appLogger.clearLogs();
      return true;
    },
    'logger:exportLogs': () => appLogger.exportLogs(),
    'logger:subscribe': ({ page, reply }) => {
      // Otherwise a page that subscribes again, after a reload for example, would get each entry
      // twice.
      unsubscribe(page.id);
      const listener = (entry: LogEntry) => page.send('logger:logAdded', entry);
      listeners.set(page.id, listener);
      appLogger.on('log', listener);
      page.on('destroyed', () => unsubscribe(page.id));
      // Nothing is awaited between adding the listener and copying the logs, so no entry can fall
      // between the batch and the single ones, or come in both.
      reply('logger:logsBatch', appLogger.getLogs());
    },
  });
}

function registerProcessMonitorHandlers(): void {
  registerChannels(processChannels, {
    'process:getActive': () => ipcActivityTracker.getAll(),
    'process:clearHistory': () => {
      ipcActivityTracker.clearHistory();
      return true;
    },
    'process:saveExport': async ({ window }, text) => {
      const defaultPath = join(shell.app.paths.home, `pelmor-log-${Date.now()}.json`);
      const path = await shell.dialogs.save(window, { title: 'Export Log', defaultPath });
      // Without a chosen path nothing is written, and the page gets that empty answer back.
      if (path) await writeFileAtomic(path, text);
      return path;
    },
  });
}
