/*
 * Turns the unchecked content of a stored entry into a request, a response and a meta of the
 * declared types. `summariesOf` reads the request and response first, then takes the stored meta
 * or derives one from those two. The small readers at the top replace a value of the wrong kind
 * with undefined, an empty text or an empty list instead of throwing. The result is cached by
 * entry object, so callers share it and must not change it, and a later change inside the same
 * entry isn't seen.
 */
import type {
  HeaderEntry,
  HistoryEntry,
  HistoryEntryMeta,
  HistoryRequest,
  HistoryResponse,
} from '@pelmor/contract';
import { isRecord, valueToText } from '@pelmor/engine';

export interface Summaries {
  meta: HistoryEntryMeta;
  request: HistoryRequest;
  response: HistoryResponse;
}

/**
 * Gives an empty record for anything else, so that nested reads such as `stored.timing.duration`
 * can't throw.
 */
const record = (value: unknown): Record<string, unknown> => (isRecord(value) ? value : {});
/**
 * Undefined for anything but an array, which lets the caller choose between an empty list and
 * none. Elements that aren't records are dropped: `[null, { key: 1 }]` leaves one.
 */
const records = (value: unknown) => (Array.isArray(value) ? value.filter(isRecord) : undefined);
const text = (value: unknown) => (value === undefined || value === null ? undefined : valueToText(value));
/**
 * A number stored as text is dropped, not converted.
 */
const number = (value: unknown) => (typeof value === 'number' ? value : undefined);
const row = ({ key, value }: Record<string, unknown>): HeaderEntry => ({
  key: text(key) ?? '',
  value: text(value) ?? '',
});

/**
 * Headers fall back to an empty list, whereas `fields`, `fileAttachments` and `notInCurl` stay
 * undefined when no array was stored.
 */
function readRequest(stored: Record<string, unknown>): HistoryRequest {
  const auth = record(stored.auth);
  return {
    method: text(stored.method),
    url: text(stored.url) ?? '',
    headers: records(stored.headers)?.map(row) ?? [],
    body: text(stored.body),
    fields: records(stored.fields)?.map((field) => ({ ...row(field), isFile: field.isFile === true })),
    contentType: text(stored.contentType),
    fileAttachments: records(stored.fileAttachments)?.map((file) => ({
      key: text(file.key) ?? '',
      name: text(file.name) ?? '',
      path: text(file.path),
      mimeType: text(file.mimeType),
      hash: text(file.hash),
      size: number(file.size),
    })),
    auth: auth.type ? { type: valueToText(auth.type), rows: records(auth.rows)?.map(row) ?? [] } : undefined,
    notInCurl: Array.isArray(stored.notInCurl) ? stored.notInCurl.map(String) : undefined,
  };
}

const readResponse = (stored: Record<string, unknown>): HistoryResponse => ({
  status: number(stored.status),
  statusText: text(stored.statusText),
  contentType: text(stored.contentType),
  timing: { duration: number(record(stored.timing).duration) },
  bytesContent: number(stored.bytesContent),
  error: text(stored.error),
  body: text(stored.body),
  headers: records(stored.headers)?.map(row) ?? [],
});

/**
 * Only a stored `false` means that no connection was made; an entry without the field counts as
 * connected.
 */
const readMeta = (stored: Record<string, unknown>): HistoryEntryMeta => ({
  label: text(stored.label) ?? '',
  method: text(stored.method),
  url: text(stored.url) ?? '',
  connectionMade: stored.connectionMade !== false,
  statusCode: number(stored.statusCode),
  statusText: text(stored.statusText),
  error: text(stored.error) ?? null,
  duration: number(stored.duration),
  bytesContent: number(stored.bytesContent),
});

/**
 * A request without a method is labelled as GET, so the address `h` gives `GET h`, while `method`
 * itself stays undefined.
 */
export const metaOf = ({ method, url }: HistoryRequest, response: HistoryResponse): HistoryEntryMeta => ({
  label: `${method || 'GET'} ${url}`,
  method,
  url,
  connectionMade: !response.error,
  statusCode: response.status,
  statusText: response.statusText,
  error: response.error ?? null,
  duration: response.timing?.duration,
  bytesContent: response.bytesContent,
});

const known = new WeakMap<HistoryEntry, Summaries>();

/** The only way to read an entry: files and plugins may put anything into its fields. */
export function summariesOf(entry: HistoryEntry): Summaries {
  let summaries = known.get(entry);
  if (!summaries) {
    const [request, response] = [readRequest(record(entry.request)), readResponse(record(entry.response))];
    summaries = {
      request,
      response,
      meta: isRecord(entry.meta) ? readMeta(entry.meta) : metaOf(request, response),
    };
    known.set(entry, summaries);
  }
  return summaries;
}
