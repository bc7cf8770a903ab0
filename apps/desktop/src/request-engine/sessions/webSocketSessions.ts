/*
 * Prepares WebSocket sessions and opens them later, when the page asks. `registerWebSocketSession`
 * files each session in the shared `sessions` table under a new id and returns that id, and the
 * page then steers the session by it over the `ws-*` channels. Sending and closing share their
 * channels with raw gRPC streams. Apart from that, a set of recent keys turns away requests that
 * repeat too quickly.
 */
import { type SecureRequestReply, type WebSocketSessionReply, webSocketChannels } from '@pelmor/contract';
import { type DispatcherChoice, prepareWebSocket } from '@pelmor/engine/node';
import type { ShellPage } from '@pelmor/shell';
import { registerChannels } from '../../ipc/registerChannels';
import { closeRawGrpcStream, sendToRawGrpcStream } from './rawGrpcStreams';
import { newSessionId, SessionTable } from './SessionTable';
import { WebSocketSession } from './WebSocketSession';

const DUPLICATE_WINDOW_MS = 100;

const sessions = new SessionTable<WebSocketSession>();
const recentKeys = new Set<string>();

/** Refuses a request that was let through a moment ago, as by a double click; nothing for any other. */
export function suppressDuplicate(
  dedupeKey: string,
  { method = 'GET', url = '' },
): SecureRequestReply | undefined {
  // A refused repeat doesn't extend the window: with a first request at 0 ms, one at 60 ms is
  // refused and one at 120 ms passes.
  if (recentKeys.has(dedupeKey))
    return { status: 0, statusText: 'duplicate-suppressed', requestMeta: { method, url, headers: [] } };
  recentKeys.add(dedupeKey);
  setTimeout(() => recentKeys.delete(dedupeKey), DUPLICATE_WINDOW_MS);
  return undefined;
}

interface WebSocketRequest extends DispatcherChoice {
  headers: Record<string, string>;
  protocols?: string | string[];
}

/** Nothing is opened before the page asks with `ws-connect`, so that it hears every event. */
export async function registerWebSocketSession(
  url: string,
  { headers, protocols, dispatcher, proxyInfo }: WebSocketRequest,
  page: ShellPage,
): Promise<WebSocketSessionReply> {
  // A single protocol becomes a list and empty entries go. Undefined stays undefined, so that
  // `requestMeta` below leaves `protocols` out.
  const list = protocols === undefined ? undefined : [protocols].flat().filter(Boolean);
  // Awaited before an id exists, so a failed preparation leaves nothing in the table.
  const open = await prepareWebSocket(url, headers, dispatcher, list);
  const wsId = newSessionId();
  sessions.add(
    wsId,
    new WebSocketSession(wsId, { url, protocols, proxyInfo, open }, () => sessions.delete(wsId)),
    page,
  );
  const sent = Object.entries(headers).map(([key, value]) => ({ key, value }));
  const requestMeta = { url, headers: sent, proxy: proxyInfo, ...(list && { protocols: list }) };
  return { ok: true, wsId, protocol: 'wss', requestMeta };
}

export function registerWebSocketChannels(): void {
  // `ws-send` turns to the gRPC streams when there is no session or its `send` gives nothing back;
  // `ws-close` asks them first.
  registerChannels(webSocketChannels, {
    'ws-connect': (_event, wsId) => {
      const session = sessions.get(wsId);
      if (session) return session.connect();
      return { ok: false, wsId, error: `No WebSocket configuration found for wsId: ${wsId}` };
    },
    'ws-send': (_event, { wsId, data }) => sessions.get(wsId)?.send(data) ?? sendToRawGrpcStream(wsId, data),
    'ws-pause': (_event, { wsId, reason }) => sessions.get(wsId)?.pause(reason || undefined),
    'ws-resume': (_event, { wsId }) => sessions.get(wsId)?.resume(),
    'ws-close': (_event, { wsId, reason }) =>
      closeRawGrpcStream(wsId) || sessions.get(wsId)?.close(reason || undefined),
    'ws-clear-closed': (_event, wsId) => {
      // An unknown id gives undefined here, and so gets the same refusal as a session that is
      // still running.
      if (!sessions.get(wsId)?.isPausedOrClosed)
        return { ok: false, message: 'No closed or paused state found for this connection' };
      sessions.delete(wsId);
      return { ok: true, message: 'Connection state cleared, ready for reconnection' };
    },
  });
}
