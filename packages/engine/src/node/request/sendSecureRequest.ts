import { unescape as percentDecode } from 'node:querystring';
import type { RequestState } from '@pelmor/contract';
import { addContentLength, applyDefaultRequestHeaders, type HeaderRecord, hasHeader } from '../http/headers';
import { MOST_BYTES_OF_ANSWER } from '../http/limitSize';
import { sendHttp } from '../http/sendHttp';
import { buildContent } from './buildContent';
import { type ResolvedRequest, resolveRequest } from './resolveRequest';
import type {
  Handoff,
  HttpKindResult,
  SendSecureAdapter,
  SendSecureResult,
  SessionProtocol,
} from './sendTypes';

/** Sends a request; fails when it can't be sent whole or gets no answer. */
export async function sendSecureRequest(
  state: RequestState,
  adapter: SendSecureAdapter,
): Promise<SendSecureResult> {
  const resolved = await resolveRequest(state, adapter.replaceVar);
  const url = URL.parse(resolved.url);
  if (!url) throw new TypeError(`Invalid URL: ${resolved.url}`);
  const scheme = url.protocol.slice(0, -1);
  const isSubscription = state.protocolType === 'graphql' && state.operationType === 'subscription';
  const isHttp = scheme === 'http' || scheme === 'https';
  const { auth, headers } = resolved;
  if (auth && (!isHttp || isSubscription)) {
    const { authorizeRequest } = await import('../../authentication/authorizeRequest');
    Object.assign(headers, await authorizeRequest(auth, { method: 'GET', url: resolved.url, headers }));
  }

  // Before the scheme is looked at: most subscriptions have a ws address, which would give a plain WebSocket.
  if (isSubscription) return handoff('graphql-subscription', resolved, state);
  if (scheme === 'ws' || scheme === 'wss' || scheme === 'grpc' || scheme === 'grpcs') {
    if (adapter.isDesktopApp !== false) return handoff(scheme, resolved, state);
    return (await import('./probeReply')).probeReply(scheme, resolved, state);
  }
  if (state.protocolType === 'mcp') return (await import('../mcp/mcpReply')).mcpReply(resolved, adapter);
  return sendOverHttp(url, resolved, state, adapter);
}

const handoff = (
  protocol: SessionProtocol,
  { url, headers, body, credentialNames }: ResolvedRequest,
  requestState: RequestState,
): Handoff => ({
  kind: 'handoff',
  protocol,
  resolvedUrl: url,
  resolvedHeaders: headers,
  ...(body && { resolvedBody: body }),
  ...(credentialNames.length > 0 && { credentialNames }),
  requestState,
});

async function sendOverHttp(
  url: URL,
  resolved: ResolvedRequest,
  state: RequestState,
  adapter: SendSecureAdapter,
): Promise<HttpKindResult> {
  const { auth, headers, credentialNames } = resolved;
  const method = (state.method || 'GET').trim().toUpperCase();
  const { content, summary, summaryType } = await buildContent(state, method, resolved, adapter);
  const request = { method, url: resolved.url, headers, content };
  const answerChallenge = auth && (await (await import('./addCredentials')).addCredentials(auth, request));
  if (!answerChallenge) addUrlCredentials(headers, url);
  applyDefaultRequestHeaders(headers, url, adapter.keepConnections ? 'keep-alive' : 'close');
  addContentLength(headers, method, content);

  const { getDispatcher } = adapter;
  const proxyInfo = getDispatcher?.(resolved.url).proxyInfo;
  const answer = await sendHttp(
    { method, url, headers, content, signal: adapter.signal },
    {
      followRedirects: adapter.followRedirects !== false,
      credentialNames,
      answerChallenge,
      mostBytes: adapter.isQuiet ? MOST_BYTES_OF_ANSWER : undefined,
      ...(getDispatcher && { dispatcherFor: (target) => getDispatcher(target).dispatcher }),
    },
  );
  const { httpVersion, tlsInfo, authorization } = answer;
  if (authorization) headers.Authorization = authorization;
  return {
    kind: 'http',
    status: answer.status,
    statusText: answer.statusText,
    headers: answer.headers,
    body: answer.body,
    protocol: state.protocolType === 'graphql' ? 'graphql' : 'rest',
    operationType: state.operationType,
    requestMeta: {
      method,
      url: resolved.url,
      headers: Object.entries(headers).map(([key, value]) => ({ key, value })),
      httpVersion,
      ...(proxyInfo && { proxy: proxyInfo }),
      ...(tlsInfo && { tlsInfo }),
      body: summary,
      bodyContentType: summaryType,
      ...(credentialNames.length > 0 && { credentialNames }),
    },
  };
}

/** "http://user:password@host" means Basic credentials, as in other clients. */
function addUrlCredentials(headers: HeaderRecord, { username, password }: URL): void {
  if (!username || hasHeader(headers, 'Authorization')) return;
  // A password may hold a "%" that encodes nothing.
  const pair = `${percentDecode(username)}:${percentDecode(password)}`;
  headers.Authorization = `Basic ${Buffer.from(pair).toString('base64')}`;
}
