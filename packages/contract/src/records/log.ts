/**
 * Shapes for log entries, their totals, and a separate record that follows one IPC call by its
 * status.
 */
export type LogLevel = 'info' | 'warn' | 'error' | 'debug' | 'perf';
export type LogCategory = 'ipc' | 'git' | 'filesystem' | 'plugin' | 'system' | 'state' | 'other';

export interface LogEntry {
  id: string;
  timestamp: number;
  level: LogLevel;
  category: LogCategory;
  message: string;
  data?: unknown;
  duration?: number;
}

export interface LogStats {
  totalLogs: number;
  /**
   * Needs a key for each level, so a new `LogLevel` must be counted here too.
   */
  byLevel: Record<LogLevel, number>;
  byCategory: Record<LogCategory, number>;
  avgDuration: number;
  slowestOperations: { message: string; duration: number }[];
}

export interface IpcActivityRecord {
  id: string;
  channel: string;
  /**
   * Narrower than `LogCategory`: "system" and "other" don't fit here.
   */
  category: 'git' | 'filesystem' | 'state' | 'plugin' | 'ipc';
  startTime: number;
  status: 'active' | 'done' | 'error';
  duration?: number;
  error?: string;
}
