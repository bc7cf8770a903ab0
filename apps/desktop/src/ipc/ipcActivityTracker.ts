/*
 * Times request handlers and keeps a list of running and recently finished calls for pages to
 * show. A handler given to trackActivity is wrapped if tracking is on at that moment; the wrapper
 * opens a record, awaits the handler and closes the record with its outcome. Each change to the
 * list asks for a broadcast, which is delayed so that a burst of calls is sent once.
 */
import { type IpcActivityRecord, messageOf } from '@pelmor/contract';
import { shell } from '../shell';

const MAXIMUM_FINISHED = 200;
const BROADCAST_DELAY_MS = 100;
/**
 * Compared with the whole channel name, not by prefix. For these start gives null, which end takes
 * without doing anything.
 */
const NEVER_RECORDED = new Set([
  'mainwindow:minimize',
  'mainwindow:maximize',
  'mainwindow:isMaximized',
  'mainwindow:close',
  'mainwindow:closeAndDeleteState',
  'logger:getLogs',
  'logger:getStats',
  'logger:clearLogs',
  'logger:exportLogs',
  'logger:filterLogs',
  'process:getActive',
  'menu:newFile',
  'menu:save',
  'menu:reload',
  'menu:forceReload',
  'menu:resetZoom',
  'menu:zoomIn',
  'menu:zoomOut',
  'menu:toggleFullScreen',
  'menu:toggleDevTools',
  'menu:quit',
  'menu:toggleExplorer',
  'menu:toggleTerminal',
  'menu:closeProject',
  'menu:openFolder',
  'get-app-version',
  'open-external',
]);

/**
 * The first prefix that fits decides; a channel that fits none counts as 'ipc'.
 */
const CATEGORIES: [prefix: string, category: IpcActivityRecord['category']][] = [
  ['git:', 'git'],
  ['files:', 'filesystem'],
  ['dialog:', 'filesystem'],
  ['state:', 'state'],
  ['sidebar:', 'state'],
  ['panel:', 'state'],
  ['extensions:', 'plugin'],
  ['plugins:', 'plugin'],
  ['search-files', 'filesystem'],
  ['tab:', 'state'],
];

/** Times the calls that pages make, for the system log. */
export class IpcActivityTracker {
  private readonly running = new Map<string, IpcActivityRecord>();
  private finished: IpcActivityRecord[] = [];
  private counter = 0;
  private timer: NodeJS.Timeout | undefined;

  category(channel: string): IpcActivityRecord['category'] {
    return CATEGORIES.find(([prefix]) => channel.startsWith(prefix))?.[1] ?? 'ipc';
  }

  start(channel: string): string | null {
    if (NEVER_RECORDED.has(channel)) return null;
    const startTime = Date.now();
    // The counter keeps two calls apart that start in the same millisecond.
    const id = `${startTime}-${this.counter++}`;
    this.running.set(id, { id, channel, category: this.category(channel), startTime, status: 'active' });
    this.broadcast();
    return id;
  }

  end(id: string | null, failure = ''): void {
    // An id that is null, unknown or already ended changes nothing.
    const record = id !== null && this.running.get(id);
    if (!record) return;
    this.running.delete(record.id);
    const ended: IpcActivityRecord = {
      ...record,
      duration: Date.now() - record.startTime,
      status: failure ? 'error' : 'done',
      ...(failure && { error: failure.slice(0, 120) }),
    };
    // Newest first, so the cut drops the oldest.
    this.finished = [ended, ...this.finished].slice(0, MAXIMUM_FINISHED);
    this.broadcast();
  }

  clearHistory(): void {
    this.finished = [];
    this.broadcast();
  }

  getAll(): IpcActivityRecord[] {
    // A Map keeps the order of insertion, so reversing it puts the latest call on top, as in the
    // finished ones.
    return [...[...this.running.values()].reverse(), ...this.finished];
  }

  /** The list is long and changes with every call, so only pages that show it get it, and once for a burst. */
  broadcast(): void {
    // Changes at 0, 30 and 90 ms share the timer that the first one set, and go out together at
    // about 100 ms. Because of unref, a waiting broadcast doesn't keep the process alive.
    this.timer ??= setTimeout(() => this.send(), BROADCAST_DELAY_MS).unref();
  }

  private send(): void {
    // Cleared so that the next change can set a new timer.
    this.timer = undefined;
    for (const { page } of shell.windows.all()) {
      if (page.listensTo('process:update')) page.send('process:update', this.getAll());
    }
  }
}

export const ipcActivityTracker = new IpcActivityTracker();

let installed = false;

/** From here on, request channels are timed as they are registered. */
export function installIpcActivityTracking(): void {
  installed = true;
}

/** For channels that are called too often to be timed. */
export function registerUntimed(register: () => void): void {
  // The flag is put back as soon as `register` returns, so it has to register its channels
  // synchronously.
  const before = installed;
  installed = false;
  register();
  installed = before;
}

type Handler = (...args: unknown[]) => unknown;

export function trackActivity(channel: string, handler: Handler): Handler {
  // Decided when the channel is registered, not when it is called: handlers registered before the
  // installation stay untimed.
  if (!installed) return handler;
  return async (...args) => {
    const id = ipcActivityTracker.start(channel);
    try {
      const result = await handler(...args);
      ipcActivityTracker.end(id);
      return result;
    } catch (failure) {
      ipcActivityTracker.end(id, messageOf(failure));
      // Thrown on, so that the caller still learns of the failure.
      throw failure;
    }
  };
}
