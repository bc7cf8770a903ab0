import type { HeaderEntry } from './request';

export interface HistoryAttachment {
  /** The form field; "body" for a file that is the whole body. */
  key: string;
  name: string;
  path?: string;
  mimeType?: string;
  /** SHA-256 of the file when the request was recorded. */
  hash?: string;
  size?: number;
}

export interface HistoryField extends HeaderEntry {
  isFile?: boolean;
}

/** The request as its section writes it: `{{name}}` references, never their values. */
export interface HistoryRequest {
  method?: string;
  /** With the rows of the query and path tables. */
  url: string;
  /** With the cookies. */
  headers: HeaderEntry[];
  body?: string;
  /** The fields of a form. `body` joins them for reading, and can't be taken apart again. */
  fields?: HistoryField[];
  contentType?: string;
  /** Without `fields` and outside a multipart request, the first is the body. */
  fileAttachments?: HistoryAttachment[];
  /** Credentials that are encoded or signed only when they are sent. */
  auth?: { type: string; rows: HeaderEntry[] };
  /** What belongs to the request and has no form in a curl command, such as "the pre-request script". */
  notInCurl?: string[];
}

export interface HistoryResponse {
  status?: number;
  statusText?: string;
  contentType?: string | null;
  timing?: { duration?: number };
  bytesContent?: number;
  error?: string | null;
  /** Only of a text, and only its beginning. */
  body?: string;
  headers: HeaderEntry[];
}

export interface HistoryEntryMeta {
  label: string;
  method?: string;
  url: string;
  connectionMade: boolean;
  statusCode?: number;
  statusText?: string;
  error?: string | null;
  duration?: number;
  bytesContent?: number;
}

/** What an adapter gives of an entry. */
export interface HistoryCapture {
  meta?: HistoryEntryMeta;
  request?: HistoryRequest;
  response?: HistoryResponse;
  requestState?: unknown;
  responseState?: unknown;
}

/** Of one that was read from a file, only `id` and `timestamp` are sure to be what their types say. */
export interface HistoryEntry extends HistoryCapture {
  id: string;
  timestamp: number;
  /** The plugin whose adapter captured it. */
  pluginId?: string;
  /** The plugin that saved it, with any further fields. */
  source?: string;
  /** Its document; never in a file. */
  filePath?: string;
}

export interface HistoryFile {
  version: string;
  filePath: string;
  /** Newest first. */
  entries: HistoryEntry[];
}

export interface HistoryExport {
  /** The folder for its day. */
  day: string;
  name: string;
  text: string;
}
