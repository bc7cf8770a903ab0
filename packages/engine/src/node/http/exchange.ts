import { type ClientRequest, request as httpRequest, type IncomingMessage } from 'node:http';
import type { RequestOptions } from 'node:https';
import { pipeline } from 'node:stream';
import type { TlsInfo } from '@pelmor/contract';
import { getHeader } from '../../request/getHeader';
import { agentFor, basicCredentials } from './agentFor';
import type { Dispatcher } from './buildDispatcher';
import { collectBytes } from './collectBytes';
import { decodeContent } from './decodeContent';
import { closeDoubtful, keepsConnections, noteLostConnection, watchConnection } from './keepingHosts';
import { RequestFailure } from './requestFailure';
import { SilenceLimit } from './silenceLimit';

/** Content that is read while it is sent; a redirect may ask for it again. */
export interface StreamedContent {
  size: number;
  read(): AsyncIterable<Uint8Array>;
}

export type RequestContent = Uint8Array | StreamedContent;

export interface Exchange {
  method: string;
  url: URL;
  headers: Readonly<Record<string, string>>;
  content?: RequestContent;
  signal?: AbortSignal | undefined;
}

export interface Answer {
  response: IncomingMessage;
  tlsInfo?: TlsInfo;
  /** Null for a response that can't have a body. */
  readBody(mostBytes?: number): Promise<Uint8Array | null>;
  discard(): void;
}

const largestHeaders = 256 * 1024;
const pieceSize = 256 * 1024;
const withoutBody = new Set([101, 204, 205, 304]);

/**
 * Sends one request and gives the answer as soon as its headers have arrived. A host with several addresses has a
 * quarter of a second to connect on each before the next is tried; `patient` gives it longer.
 */
export async function exchange(sent: Exchange, dispatcher: Dispatcher, patient = false): Promise<Answer> {
  const { url, method } = sent;
  const secure = url.protocol === 'https:';
  const peer = !secure && dispatcher.proxy ? `${dispatcher.proxy.host}:${dispatcher.proxy.port}` : url.host;
  const mayReuse = repeatable.has(method) || keepsConnections(peer);
  const agent = await agentFor(secure, dispatcher, mayReuse);
  const start = secure ? (await import('node:https')).request : httpRequest;
  const options = requestOptions(sent, dispatcher, agent);
  if (secure && dispatcher.proxy) options.checkServerIdentity = await identityCheck(url);
  if (!repeatable.has(method)) closeDoubtful(agent, peer);
  const startTime = performance.now();
  const request = start(
    patient ? Object.assign(options, { autoSelectFamilyAttemptTimeout: 10_000 }) : options,
  );
  // Their size is limited. Beyond a number, Node would leave out the rest without a word.
  request.maxHeadersCount = 0;
  // The server closes the connection after its answer, so no further request may use it.
  if (getHeader(sent.headers, 'Connection')?.toLowerCase() === 'close') request.shouldKeepAlive = false;

  return new Promise((resolve, reject) => {
    let answered: IncomingMessage | undefined;
    const silence = new SilenceLimit(dispatcher.timeout, (error) => {
      (answered ?? request).destroy(error);
      // A request that still waits for its connection, as for a silent proxy's, tells nothing of its end.
      if (!answered) reject(new RequestFailure(error, url, dispatcher));
    });

    const answer = (response: IncomingMessage, switched = false) => {
      answered = response;
      silence.refresh();
      watchConnection(peer, response, performance.now() - startTime, mayReuse ? undefined : agent);
      const hasBody = !switched && method !== 'HEAD' && !withoutBody.has(response.statusCode ?? 0);
      const discard = () => {
        silence.end();
        response.destroy();
      };
      const readBody = async (mostBytes?: number) => {
        if (!hasBody) {
          silence.end();
          response.resume();
          return null;
        }
        try {
          return await collectBytes(await decodeContent(response), () => silence.refresh(), mostBytes);
        } catch (error) {
          throw new RequestFailure(error, url, dispatcher);
        } finally {
          silence.end();
          // The server may have answered without waiting for the whole upload.
          if (!request.writableFinished) request.destroy();
        }
      };
      resolve({ response, tlsInfo: readTlsInfo(response), readBody, discard });
    };

    // The agent would hand on the proxy's refusal as if the server had sent it.
    request.once('proxyConnect', ({ statusCode, statusText }: { statusCode: number; statusText: string }) => {
      if (statusCode === 200) return;
      silence.end();
      const refusal = `the proxy refused the tunnel with ${statusCode} ${statusText}`.trim();
      reject(new RequestFailure(refusal, url, dispatcher));
      request.destroy();
    });
    request.once('response', (response) => answer(response));
    request.once('upgrade', (response, socket) => {
      answer(response, true);
      socket.destroy();
    });
    request.once('connect', (response, socket) => {
      answer(response, true);
      socket.destroy();
    });
    request.on('error', (error) => {
      // Node would take a body without a length for a whole one. A server may answer before it has read all.
      if (answered && !answered.complete && request.writableFinished) answered.destroy(error);
      if (answered) return;
      silence.end();
      if (request.reusedSocket) noteLostConnection(peer);
      // Most likely the server had closed a connection that nobody used, and never saw the request.
      if (request.reusedSocket && isBroken(error) && repeatable.has(method))
        resolve(exchange(sent, dispatcher));
      else if (wasHasty(error) && !patient) resolve(exchange(sent, dispatcher, true));
      else reject(new RequestFailure(error, url, dispatcher));
    });
    sendContent(request, sent.content, silence);
  });
}

function requestOptions(
  { url, method, headers, signal }: Exchange,
  dispatcher: Dispatcher,
  agent: RequestOptions['agent'],
): RequestOptions {
  const secure = url.protocol === 'https:';
  const forward = secure ? undefined : dispatcher.proxy;
  const path = url.pathname + url.search;
  const { host, servername } = forward ? { host: forward.host } : serverOf(url, dispatcher);
  return {
    method,
    agent,
    signal,
    host,
    servername,
    port: forward?.port ?? (url.port || (secure ? 443 : 80)),
    path: forward ? `http://${url.host}${path}` : path,
    headers: headerList(headers, forward?.credentials),
    rejectUnauthorized: dispatcher.verifyCertificates,
    maxHeaderSize: largestHeaders,
    // Answers with small mistakes, such as line feeds alone, are shown all the same.
    insecureHTTPParser: true,
  };
}

/** Inside a tunnel the agent drops a host that is an IP address, and Node would check against "localhost". */
export async function identityCheck({ hostname }: URL): Promise<RequestOptions['checkServerIdentity']> {
  const { checkServerIdentity } = await import('node:tls');
  return (_, certificate) => checkServerIdentity(withoutBrackets(hostname), certificate);
}

const withoutBrackets = (hostname: string) => hostname.replace(/^\[|\]$/g, '');

/** "shop.localhost" is this machine, too, though many systems can't say where it is. */
function serverOf({ hostname }: URL, { proxy }: Dispatcher): { host: string; servername?: string } {
  if (hostname.endsWith('.localhost') && !proxy) return { host: 'localhost', servername: hostname };
  return { host: withoutBrackets(hostname) };
}

/** Sending these twice does no more than sending them once. */
const repeatable = new Set(['GET', 'HEAD', 'OPTIONS', 'TRACE', 'PUT', 'DELETE']);
/** No address could be reached, but one of them may only need more time to connect. */
const wasHasty = (error: Error) =>
  error instanceof AggregateError && error.errors.some(({ code }) => code === 'ETIMEDOUT');
const isBroken = (error: NodeJS.ErrnoException) => error.code === 'ECONNRESET' || error.code === 'EPIPE';

/** A flat list keeps names as they were typed, and two that differ only in case. */
function headerList(headers: Exchange['headers'], proxyCredentials: string | undefined): string[] {
  const list: string[] = [];
  for (const name in headers) list.push(name, toHeaderBytes(headers[name] ?? ''));
  if (proxyCredentials) list.push('Proxy-Authorization', basicCredentials(proxyCredentials));
  return list;
}

const beyondAscii = /[^ -~]/;

/** The protocol's own text is Latin-1: letters beyond ASCII travel as their UTF-8 bytes. */
const toHeaderBytes = (value: string) =>
  beyondAscii.test(value) ? Buffer.from(value).toString('latin1') : value;

export function readHeaderBytes(value: string): string {
  if (!beyondAscii.test(value)) return value;
  const text = Buffer.from(value, 'latin1').toString();
  return text.includes('\uFFFD') ? value : text;
}

function sendContent(
  request: ClientRequest,
  content: RequestContent | undefined,
  silence: SilenceLimit,
): void {
  if (!content || (content instanceof Uint8Array && content.length <= pieceSize)) {
    request.end(content);
    return;
  }
  const pieces = content instanceof Uint8Array ? inPieces(content) : content.read();
  pipeline(silence.listen(pieces), request, () => {});
}

async function* inPieces(bytes: Uint8Array): AsyncGenerator<Uint8Array> {
  for (let start = 0; start < bytes.length; start += pieceSize)
    yield bytes.subarray(start, start + pieceSize);
}

function readTlsInfo({ socket }: IncomingMessage): TlsInfo | undefined {
  if (!('getCipher' in socket)) return undefined;
  const tls = socket as import('node:tls').TLSSocket;
  return {
    protocol: (tls.getProtocol() ?? '').replace(/^TLSv/, 'TLS '),
    cipher: tls.getCipher()?.standardName ?? '',
    isSecure: tls.authorized,
  };
}
