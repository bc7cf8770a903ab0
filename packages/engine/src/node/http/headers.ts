/*
 * Looks up, removes and fills in the headers of a request. The functions that change headers do so
 * in the record they are given, so a caller who needs the old one must copy it first.
 */
import { getHeader } from '../../request/getHeader';
import type { RequestContent } from './exchange';

export type HeaderRecord = Record<string, string>;

export const hasHeader = (headers: HeaderRecord, name: string): boolean =>
  getHeader(headers, name) !== undefined;

export function deleteHeader(headers: HeaderRecord, name: string): void {
  // Removes every spelling of the name, since a record can hold `Host` and `host` side by side.
  for (const key of Object.keys(headers)) if (key.toLowerCase() === name.toLowerCase()) delete headers[key];
}

export function applyDefaultRequestHeaders(headers: HeaderRecord, url: URL, connection = 'close'): void {
  const defaults: HeaderRecord = {
    'User-Agent': 'Pelmor/1.0 (Chromium)',
    Accept: '*/*',
    'Accept-Encoding': 'gzip, deflate, br',
    Host: url.host,
    Connection: connection,
    'Accept-Language': 'en-US,en;q=0.9',
    'Sec-Fetch-Mode': 'cors',
    'Sec-Fetch-Site': 'cross-site',
    'Sec-Fetch-Dest': 'empty',
  };
  const given = { ...headers };
  for (const name in defaults) if (!hasHeader(given, name)) headers[name] = defaults[name] ?? '';
}

const usuallyWithoutBody = new Set(['GET', 'HEAD', 'DELETE', 'OPTIONS', 'TRACE', 'CONNECT']);

/** A wrong length, typed or copied from another request, would break the connection. */
export function addContentLength(
  headers: HeaderRecord,
  method: string,
  content: RequestContent | undefined,
): void {
  deleteHeader(headers, 'Content-Length');
  // Such a body marks its own end, and a length beside it would contradict that.
  if (hasHeader(headers, 'Transfer-Encoding')) return;
  const size = content instanceof Uint8Array ? content.length : content?.size;
  // A POST without content says 0, a GET without content says nothing, and a GET with four bytes
  // says 4.
  if (size !== undefined || !usuallyWithoutBody.has(method)) headers['Content-Length'] = String(size ?? 0);
}
