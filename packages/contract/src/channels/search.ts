import { change, message, pushed, request } from '../channel';
import type {
  ReplaceInFilesRequest,
  ReplaceInFilesResult,
  ReplaceMatchRequest,
  ReplaceMatchResult,
  SearchFilesRequest,
  SearchInFileRequest,
  SearchMatch,
} from '../records/search';

export const searchChannels = {
  'search-files:start': message<[request: SearchFilesRequest]>(),
  'search-files:cancel': message<[searchId: number]>(),
  'files:searchInFile': request<(search: SearchInFileRequest) => { results: SearchMatch[] }>(),
  'files:replaceMatch': change<(replacement: ReplaceMatchRequest) => ReplaceMatchResult>(),
  'files:replaceInFiles': change<(replacement: ReplaceInFilesRequest) => ReplaceInFilesResult>(),
  'files:dirList': request<(prefix?: string) => string[]>(),
  'search-files:result': pushed<[found: { searchId: number; result: SearchMatch }]>(),
  /** `isCut`: there are more matches than were sent. */
  'search-files:done': pushed<[ended: { searchId: number; error?: string; isCut?: boolean }]>(),
};
