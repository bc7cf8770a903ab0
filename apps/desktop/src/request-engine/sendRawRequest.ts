import type { RawRequestPayload, RawRequestReply, UserSettings } from '@pelmor/contract';
import { mapTexts, readLiteral } from '@pelmor/engine';
import {
  addContentLength,
  buildDispatcher,
  deleteHeader,
  type FormPart,
  hasHeader,
  multipartContent,
  type RequestContent,
  sendHttp,
} from '@pelmor/engine/node';
import type { ShellPage } from '@pelmor/shell';
import { openRawGrpcStream } from './sessions/rawGrpcStreams';
import { registerWebSocketSession } from './sessions/webSocketSessions';

/** Sends a request as the page prepared it: nothing is filled in, checked or added. */
export async function sendRawRequest(
  payload: RawRequestPayload,
  settings: UserSettings,
  page: ShellPage,
): Promise<RawRequestReply> {
  const { urlForRequest, fetchOptions, signalState } = mapTexts(payload, readLiteral);
  try {
    if (signalState?.aborted) throw new Error('The request was aborted.');
    const url = new URL(urlForRequest);
    if (url.protocol === 'grpc:' || url.protocol === 'grpcs:') {
      return await openRawGrpcStream(urlForRequest, fetchOptions.headers ?? {}, settings);
    }
    if (url.protocol === 'ws:' || url.protocol === 'wss:') {
      const { headers = {}, protocols } = fetchOptions;
      const request = { headers, protocols, ...buildDispatcher(settings, urlForRequest) };
      return await registerWebSocketSession(urlForRequest, request, page);
    }
    if (url.protocol !== 'http:' && url.protocol !== 'https:')
      throw new Error(`Requests can't be sent to ${url.protocol}// addresses.`);
    const method = (fetchOptions.method || 'GET').toUpperCase();
    const headers = { ...fetchOptions.headers };
    const content = readContent(fetchOptions, headers);
    if (!hasHeader(headers, 'Host')) headers.Host = url.host;
    addContentLength(headers, method, content);

    const { proxyInfo } = buildDispatcher(settings, url.href);
    const {
      status,
      statusText,
      headers: received,
      body,
      httpVersion,
    } = await sendHttp(
      { method, url, headers, content },
      {
        followRedirects: (fetchOptions.redirect ?? 'follow') === 'follow',
        dispatcherFor: (target) => buildDispatcher(settings, target).dispatcher,
      },
    );
    const sent = Object.entries(headers).map(([key, value]) => ({ key, value }));
    const requestMeta = { method, url: urlForRequest, headers: sent, httpVersion, proxy: proxyInfo };
    return { status, statusText, headers: received, body: body?.length ? body : null, requestMeta };
  } catch (error) {
    const { code, message } = error as NodeJS.ErrnoException;
    return { statusText: code || message || 'Request failed' };
  }
}

type Options = RawRequestPayload['fetchOptions'];
type FormValue = string | { buffer: Uint8Array; type?: string; name: string };

function readContent(
  { body, bodyHint }: Options,
  headers: Record<string, string>,
): RequestContent | undefined {
  if (bodyHint === 'File') return (body as { buffer: Uint8Array }).buffer;
  if (bodyHint !== 'FormData') {
    if (body === undefined || body === null) return undefined;
    return body instanceof Uint8Array ? body : Buffer.from(String(body));
  }
  const { content, contentType } = multipartContent((body as [string, FormValue][]).map(readPart));
  deleteHeader(headers, 'Content-Type');
  headers['Content-Type'] = contentType;
  return content;
}

function readPart([name, value]: [string, FormValue]): FormPart {
  if (typeof value !== 'object') return { name, value: String(value) };
  const { buffer, type, name: fileName } = value;
  return { name, fileName, contentType: type || 'application/octet-stream', file: buffer };
}
