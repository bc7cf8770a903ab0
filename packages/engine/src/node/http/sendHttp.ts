import type { TlsInfo } from '@pelmor/contract';
import { isCredentialHeader } from '../../credentialHeaders';
import { buildDispatcher, type Dispatcher } from './buildDispatcher';
import { type Answer, type Exchange, exchange, readHeaderBytes } from './exchange';
import { deleteHeader } from './headers';

export interface SendHttpOptions {
  followRedirects: boolean;
  /** Headers that stay with the first origin, besides those whose names say so. */
  credentialNames?: readonly string[];
  /** Asked again for every address that a redirect names; absent, connections are direct. */
  dispatcherFor?(url: string): Dispatcher;
  answerChallenge?: AnswerChallenge | undefined;
  /** A larger body fails; 2 GB unless given. */
  mostBytes?: number | undefined;
}

/** The `Authorization` header for the `WWW-Authenticate` header of a 401, with which the request is repeated once. */
export type AnswerChallenge = (challenges: string, sent: Exchange) => string | undefined;

export interface HttpResult {
  status: number;
  statusText: string;
  headers: [name: string, value: string][];
  body: Uint8Array | null;
  httpVersion: string;
  /** Of the connection to the first address. */
  tlsInfo?: TlsInfo;
  /** What answered the last challenge. */
  authorization?: string;
}

const mostRedirects = 20;
const redirects = new Set([301, 302, 303, 307, 308]);

export async function sendHttp(sent: Exchange, options: SendHttpOptions): Promise<HttpResult> {
  const dispatcherFor = options.dispatcherFor ?? ((url) => buildDispatcher({}, url).dispatcher);
  let current = sent;
  let tlsInfo: TlsInfo | undefined;
  let authorization: string | undefined;
  let { answerChallenge } = options;
  for (let count = 0; ; count++) {
    const dispatcher = dispatcherFor(current.url.href);
    let answer = await exchange(current, dispatcher);
    if (count === 0) tlsInfo = answer.tlsInfo;
    // Also on the way back: another server must not choose what is asked for in the user's name.
    if (count > 0 && current.url.origin !== sent.url.origin) answerChallenge = undefined;
    const { statusCode, headers } = answer.response;
    let answered: string | undefined;
    try {
      if (statusCode === 401)
        answered = answerChallenge?.(readHeaderBytes(headers['www-authenticate'] ?? ''), current);
    } catch (failure) {
      answer.discard();
      throw failure;
    }
    if (answered) {
      answer.discard();
      authorization = answered;
      // The answer holds for this address alone, so a redirect goes on without it.
      answer = await exchange(
        { ...current, headers: { ...current.headers, Authorization: answered } },
        dispatcher,
      );
    }
    const next = options.followRedirects ? redirected(current, answer, options.credentialNames) : undefined;
    if (!next) return Object.assign(await readResult(answer, options.mostBytes), { tlsInfo, authorization });
    answer.discard();
    if (count === mostRedirects)
      throw new Error(`${sent.url.host} redirected the request more than ${mostRedirects} times.`);
    current = next;
  }
}

async function readResult(
  { response, readBody }: Answer,
  mostBytes?: number,
): Promise<Omit<HttpResult, 'tlsInfo'>> {
  const headers: HttpResult['headers'] = [];
  for (let at = 0; at < response.rawHeaders.length; at += 2)
    headers.push([response.rawHeaders[at] ?? '', readHeaderBytes(response.rawHeaders[at + 1] ?? '')]);
  return {
    status: response.statusCode ?? 0,
    statusText: readHeaderBytes(response.statusMessage ?? ''),
    headers,
    body: await readBody(mostBytes),
    httpVersion: `HTTP/${response.httpVersion}`,
  };
}

/** The request that a redirect asks for, without what only the first server may see. */
function redirected(
  sent: Exchange,
  { response }: Answer,
  credentialNames: readonly string[] = [],
): Exchange | undefined {
  const status = response.statusCode ?? 0;
  if (!redirects.has(status) || response.headers.location === undefined) return undefined;
  const location = readHeaderBytes(response.headers.location);
  if (!URL.canParse(location, sent.url.href))
    throw new Error(`${sent.url.host} redirected the request to an address that is not valid: ${location}`);
  const url = new URL(location, sent.url.href);
  if (url.protocol !== 'http:' && url.protocol !== 'https:')
    throw new Error(`${sent.url.host} redirected the request to ${url.protocol}, which is not followed.`);

  const headers = { ...sent.headers };
  const dropsContent = status === 303 ? sent.method !== 'HEAD' : status < 303 && sent.method === 'POST';
  if (dropsContent)
    for (const name of Object.keys(headers))
      if (/^(content-.*|transfer-encoding)$/i.test(name)) delete headers[name];
  if (url.origin !== sent.url.origin) {
    for (const name of Object.keys(headers))
      if (isCredentialHeader(name) || credentialNames.includes(name)) delete headers[name];
    deleteHeader(headers, 'Host');
    headers.Host = url.host;
  }
  return {
    method: dropsContent ? 'GET' : sent.method,
    url,
    headers,
    content: dropsContent ? undefined : sent.content,
    signal: sent.signal,
  };
}
