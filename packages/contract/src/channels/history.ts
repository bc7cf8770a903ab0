import { request } from '../channel';
import type { HistoryEntry, HistoryExport, HistoryFile } from '../records/history';

/** Each names its project, since the window may show another by the time an answer is recorded. */
export const historyChannels = {
  'history:read': request<(project: string, document: string) => HistoryFile>(),
  /** The names of all files, for `history:readListed`: in one message a large history would stall the page. */
  'history:list': request<(project: string) => string[]>(),
  'history:readListed': request<(project: string, name: string) => HistoryFile | null>(),
  /** Where to fetch a file unparsed, which is much quicker. Entries from before `cutoff` have expired. */
  'history:offerListed':
    request<(project: string, name: string) => { address: string; cutoff: number } | null>(),
  /** The same for a list: the JSON of each file with every body emptied. */
  'history:readOutlines':
    request<(project: string, names: string[]) => { texts: (string | null)[]; cutoff: number }>(),
  /** Gives the entry as it was written, with the hashes of its attachments. */
  'history:append': request<(project: string, document: string, entry: HistoryEntry) => HistoryEntry>(),
  'history:clear': request<(project: string, document: string) => void>(),
  /** This and `history:delete` change every file that they can, and then fail for the first that they couldn't. */
  'history:clearAll': request<(project: string) => void>(),
  'history:delete': request<(project: string, idsByDocument: [document: string, ids: string[]][]) => void>(),
  /** Writes below `Exports`, over no file. The first failure ends it. */
  'history:export':
    request<
      (
        project: string,
        folders: string[],
        documents: HistoryExport[],
      ) => { folder: string; written: number; problem?: string }
    >(),
};
