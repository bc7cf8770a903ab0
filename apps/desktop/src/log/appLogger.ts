/*
 * Keeps the latest log entries in memory and passes each one on to listeners as it is added. The
 * methods for the single levels and the named timers all end in `log`, which stores the entry,
 * drops the oldest beyond the limit, emits and perhaps prints. Filters, export and statistics are
 * worked out from the stored entries on demand, so they cover just what has not been dropped yet.
 */
import { EventEmitter } from 'node:events';
import { type LogCategory, type LogEntry, type LogLevel, type LogStats, messageOf } from '@pelmor/contract';

export { messageOf };

const LEVELS: LogLevel[] = ['info', 'warn', 'error', 'debug', 'perf'];
const CATEGORIES: LogCategory[] = ['ipc', 'git', 'filesystem', 'plugin', 'system', 'state', 'other'];
const SLOWEST = 10;

/**
 * Each key gets a number, also those with a count of zero.
 */
const countBy = <Key extends string>(keys: Key[], found: (key: Key) => number): Record<Key, number> =>
  Object.fromEntries(keys.map((key) => [key, found(key)])) as Record<Key, number>;

/** The core's log: the latest entries, in memory only. */
export class AppLogger extends EventEmitter<{ log: [LogEntry] }> {
  readonly maxLogs = 1000;
  private logs: LogEntry[] = [];
  /**
   * Start times by name: starting a name again before it has ended replaces its time.
   */
  private readonly timers = new Map<string, number>();
  /** Development builds also print each entry. */
  printsToConsole = false;

  log(level: LogLevel, category: LogCategory, message: string, data?: unknown, duration?: number): LogEntry {
    const timestamp = Date.now();
    const entry: LogEntry = {
      id: `${timestamp}-${Math.random().toString(36).slice(2)}`,
      timestamp,
      level,
      category,
      message,
      ...(data !== undefined && { data }),
      ...(duration !== undefined && { duration }),
    };
    this.logs.push(entry);
    // One entry comes in at a time, so removing one is enough to keep the limit.
    if (this.logs.length > this.maxLogs) this.logs.shift();
    // Emitted once it is stored, so a listener that asks for the logs finds the entry among them.
    this.emit('log', entry);
    if (this.printsToConsole) print(entry);
    return entry;
  }

  /**
   * These are arrow functions in fields, so they keep their `this` when handed on alone.
   */
  info = (category: LogCategory, message: string, data?: unknown): LogEntry =>
    this.log('info', category, message, data);
  warn = (category: LogCategory, message: string, data?: unknown): LogEntry =>
    this.log('warn', category, message, data);
  debug = (category: LogCategory, message: string, data?: unknown): LogEntry =>
    this.log('debug', category, message, data);
  /**
   * The duration stands before the data here, but after it in `log`.
   */
  perf = (category: LogCategory, message: string, duration: number, data?: unknown): LogEntry =>
    this.log('perf', category, message, data, duration);
  /**
   * The failure's message goes under `error` and replaces a key of that name in the data.
   */
  error = (category: LogCategory, message: string, data?: object, failure?: unknown): LogEntry =>
    this.log('error', category, message, { ...data, error: messageOf(failure) });

  startTimer(name: string): void {
    this.timers.set(name, Date.now());
  }

  endTimer(name: string, category: LogCategory, message: string, data?: unknown): LogEntry | null {
    const start = this.timers.get(name);
    // Compared with undefined, as the timer may never have been started, have ended already or
    // have been cleared with the logs.
    if (start === undefined) {
      console.warn(`Timer ${name} not found`);
      return null;
    }
    this.timers.delete(name);
    return this.perf(category, message, Date.now() - start, data);
  }

  /**
   * A copy: later entries don't appear in it, and changing it leaves the log alone.
   */
  getLogs = (): LogEntry[] => [...this.logs];

  /**
   * A condition that is missing or empty lets every entry pass; `since` includes its own
   * millisecond.
   */
  filterLogs = (category?: string, level?: string, since?: number): LogEntry[] =>
    this.logs.filter(
      (entry) =>
        (!category || entry.category === category) &&
        (!level || entry.level === level) &&
        (!since || entry.timestamp >= since),
    );

  clearLogs(): void {
    this.logs = [];
    this.timers.clear();
  }

  exportLogs = (): string => JSON.stringify(this.logs, null, 2);

  getStats(): LogStats {
    // Entries of 0 ms are left out, so 0, 10 and 20 ms average 15, not 10.
    const timed = this.logs
      .filter((entry) => entry.level === 'perf' && entry.duration)
      .map(({ message, duration = 0 }) => ({ message, duration }));
    const total = timed.reduce((sum, { duration }) => sum + duration, 0);
    // Sorting in place is harmless to the log's order, since `timed` is an array of its own.
    return {
      totalLogs: this.logs.length,
      byLevel: countBy(LEVELS, (level) => this.filterLogs(undefined, level).length),
      byCategory: countBy(CATEGORIES, (category) => this.filterLogs(category).length),
      avgDuration: timed.length ? Math.round(total / timed.length) : 0,
      slowestOperations: timed.sort((a, b) => b.duration - a.duration).slice(0, SLOWEST),
    };
  }
}

function print({ level, category, message, data, duration }: LogEntry): void {
  // The console has no method `perf`, so that level can't be looked up by its name.
  const write = level === 'debug' || level === 'perf' ? console.log : console[level];
  const line = `[${category.toUpperCase()}] ${message}${duration === undefined ? '' : ` (${duration}ms)`}`;
  write(...(data === undefined ? [line] : [line, data]));
}

export const appLogger = new AppLogger();
// Zero lifts the emitter's warning about more than ten listeners; each subscribed page adds one.
appLogger.setMaxListeners(0);
