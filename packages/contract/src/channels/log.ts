import { message, pushed, request } from '../channel';
import type { IpcActivityRecord, LogCategory, LogEntry, LogLevel, LogStats } from '../records/log';

export const logChannels = {
  'logger:getLogs': request<() => LogEntry[]>(),
  'logger:filterLogs':
    request<(category?: LogCategory | '', level?: LogLevel | '', since?: number) => LogEntry[]>(),
  'logger:getStats': request<() => LogStats>(),
  'logger:clearLogs': request<() => boolean>(),
  'logger:exportLogs': request<() => string>(),
  'logger:subscribe': message(),
  'logger:logsBatch': pushed<[entries: LogEntry[]]>(),
  'logger:logAdded': pushed<[entry: LogEntry]>(),
};

export const processChannels = {
  'process:getActive': request<() => IpcActivityRecord[]>(),
  'process:clearHistory': request<() => boolean>(),
  /** Asks where to save the text; null when the user chooses nothing. */
  'process:saveExport': request<(text: string) => string | null>(),
  'process:update': pushed<[records: IpcActivityRecord[]]>(),
};
