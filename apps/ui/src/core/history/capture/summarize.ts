/*
 * Reduces the states of a request and its response to the plain fields that the history keeps. For
 * a request, the rows that are switched on are merged into the URL, the headers and one kind of
 * body, with references left readable. A response's body must first go through `recordedBody`,
 * which cuts long texts and drops binary data; `summarizeResponse` then copies the body only if it
 * is a text that isn't empty.
 */
import type {
  HistoryField,
  HistoryRequest,
  HistoryResponse,
  KeyValueRow,
  RequestState,
  ResponseState,
} from '@pelmor/contract';
import { decoderFor, valueToText } from '@pelmor/engine';
import { fileName } from '../../helpers/paths';
import { encodeAroundReferences } from '../entries/encodeAroundReferences';

/**
 * Counted in characters of the decoded text, not in bytes.
 */
const LONGEST_BODY = 102_400;
/** No encoding takes more for a character. */
const BYTES_PER_CHARACTER = 4;
/**
 * A type that names a charset counts as text too, whatever else it says.
 */
const TEXT_TYPE =
  /^text\/|json|[/+](xml|yaml)\b|x-yaml|(java|ecma)script|graphql|x-www-form-urlencoded|charset=/i;

/**
 * A row without `enabled` counts as switched on; one without a key is dropped.
 */
const sentRows = (rows: KeyValueRow[] = []) => rows.filter(({ key, enabled }) => key && enabled !== false);
const pairsOf = (rows?: KeyValueRow[]) =>
  sentRows(rows).map(({ key, value }) => ({ key, value: value ?? '' }));

/**
 * With "/users/{id}#top", the path parameter id=7 and the query parameter a=1, the result is
 * "/users/7?a=1#top": the query goes before the fragment, and follows "&" if the address already
 * has a "?".
 */
function fullUrl({ url = '', queryParams, pathParams }: RequestState): string {
  let filled = url;
  // Variables are blanked out with as many spaces, so the position found also holds in the real
  // text. Each row fills one place, the first.
  for (const { key, value } of pairsOf(pathParams)) {
    // The braces of a `{{key}}` belong to a variable.
    const at = filled.replace(/\{\{[^{}]*\}\}/g, (name) => ' '.repeat(name.length)).indexOf(`{${key}}`);
    if (at >= 0)
      filled = filled.slice(0, at) + encodeAroundReferences(value) + filled.slice(at + key.length + 2);
  }
  const query = pairsOf(queryParams)
    .map(({ key, value }) => `${encodeAroundReferences(key)}=${encodeAroundReferences(value)}`)
    .join('&');
  return query
    ? filled.replace(/^[^#]*/, (target) => `${target}${target.includes('?') ? '&' : '?'}${query}`)
    : filled;
}

function headersWithCookies(request: RequestState) {
  const headers = pairsOf(request.headers);
  const cookies = pairsOf(request.cookies).map(({ key, value }) => `${key}=${value}`);
  if (cookies.length === 0) return headers;
  // A cookie header of the user's own is joined with the rows instead of sent twice: "a=1" and a
  // row b=2 give "a=1; b=2", under the name as the user wrote it.
  const own = headers.find(({ key }) => key.toLowerCase() === 'cookie');
  const value = [own?.value, ...cookies].filter(Boolean).join('; ');
  return [...headers.filter((header) => header !== own), { key: own?.key ?? 'Cookie', value }];
}

const attachment = (key: string, path: string) => ({ key, name: fileName(path), path });

function summarizeForm(fields: HistoryField[], contentType: string): Partial<HistoryRequest> {
  const files = fields.filter(({ isFile }) => isFile).map(({ key, value }) => attachment(key, value));
  return {
    body: fields
      .map(({ key, value, isFile }) => `${key}=${isFile ? `@${fileName(value)}` : value}`)
      .join(/multipart/i.test(contentType) ? ' | ' : '&'),
    fields,
    contentType,
    ...(files.length > 0 && { fileAttachments: files }),
  };
}

/** In the sender's order: a file, a form, a text. */
function summarizeBody({
  binary,
  bodyParams,
  body,
  method = 'GET',
  contentType,
}: RequestState): Partial<HistoryRequest> {
  if (typeof binary === 'string' && binary) return { fileAttachments: [attachment('body', binary)] };
  if (Array.isArray(binary) && binary.length > 0)
    return summarizeForm(
      binary.map((value) => ({ key: fileName(value), value, isFile: true })),
      'multipart/form-data',
    );
  // Bytes in memory have no path to point to, so only a note is kept that the curl command lacks
  // them.
  if (binary && !Array.isArray(binary)) return { notInCurl: ['the body of bytes'] };
  // A file row for which no file was chosen is left out.
  const fields = sentRows(bodyParams)
    .filter(({ type, value }) => type !== 'file' || value)
    .map(({ key, value, type }) => ({ key, value: value ?? '', ...(type === 'file' && { isFile: true }) }));
  if (fields.length > 0) return summarizeForm(fields, contentType ?? '');
  // A text body of a GET is dropped, also when the method is missing, since that defaults to GET.
  return body && method.toUpperCase() !== 'GET' ? { body: valueToText(body), contentType } : {};
}

export function summarizeRequest(request: RequestState): HistoryRequest {
  const { auth } = request;
  // Settings left empty would only fill the list with blank rows.
  const rows = Object.entries(auth?.config ?? {}).filter(([, value]) => value !== '');
  return {
    method: request.method || 'GET',
    url: fullUrl(request),
    headers: headersWithCookies(request),
    ...summarizeBody(request),
    ...(auth && {
      auth: { type: auth.type, rows: rows.map(([key, value]) => ({ key, value: valueToText(value) })) },
    }),
  };
}

function leadingText(body: unknown, contentType: string | null): string | null {
  if (!(body instanceof Uint8Array)) return body === null || body === undefined ? null : valueToText(body);
  // Decodes at most 409,604 bytes of a large body. The one character beyond the limit lets
  // `recordedBody` see that the text goes on.
  const start = body.subarray(0, (LONGEST_BODY + 1) * BYTES_PER_CHARACTER);
  const text = decoderFor(contentType, start).decode(start);
  // Without a type, a NUL or a replacement character marks the body as binary. Only the kept part
  // is tested, as the cut above may split a character and leave a replacement character at the
  // end.
  const isText = contentType ? TEXT_TYPE.test(contentType) : !/[\0\uFFFD]/.test(text.slice(0, LONGEST_BODY));
  return isText ? text : null;
}

/** What is kept of a response's body: the beginning of a text, and nothing of other bytes. */
export function recordedBody(body: unknown, contentType: string | null): string | null {
  const text = leadingText(body, contentType);
  return text && text.length > LONGEST_BODY ? `${text.slice(0, LONGEST_BODY)}\n… (truncated)` : text;
}

/** Its body has been through `recordedBody`. */
export const summarizeResponse = (response: ResponseState): HistoryResponse => ({
  status: response.status,
  statusText: response.statusText,
  contentType: response.contentType ?? null,
  timing: { duration: response.timing.duration },
  bytesContent: response.bytesContent,
  error: response.error ?? null,
  ...(typeof response.body === 'string' && response.body && { body: response.body }),
  headers: response.headers,
});
