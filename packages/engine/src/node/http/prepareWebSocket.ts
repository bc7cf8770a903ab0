import type { ClientOptions, WebSocket } from 'ws';
import { tunnelAgent } from './agentFor';
import type { Dispatcher } from './buildDispatcher';
import { identityCheck } from './exchange';
import type { HeaderRecord } from './headers';
import { RequestFailure } from './requestFailure';
import { takeSubprotocols } from './takeSubprotocols';

/** Starts a handshake. `onFailure` hears once of a socket that fails, and nothing after it was closed from this side. */
export type WebSocketOpener = (onFailure: (failure: RequestFailure) => void) => WebSocket;

/** Loads all that a WebSocket needs to go the dispatcher's way, so that opening it needn't wait. */
export async function prepareWebSocket(
  address: string,
  given: HeaderRecord,
  dispatcher: Dispatcher,
  protocols?: string[],
): Promise<WebSocketOpener> {
  const { WebSocket } = await import('ws');
  const { proxy, timeout, verifyCertificates } = dispatcher;
  const url = new URL(address);
  url.hash = '';
  const headers = { ...given };
  const offered = takeSubprotocols(headers);
  const options = {
    headers,
    handshakeTimeout: timeout,
    rejectUnauthorized: verifyCertificates,
    ...(proxy && { agent: await tunnelAgent(proxy), checkServerIdentity: await identityCheck(url) }),
  } as ClientOptions;

  return (onFailure) => {
    const socket = new WebSocket(url, protocols ?? offered, options);
    const fail = (error: unknown) => onFailure(new RequestFailure(error, url, dispatcher));
    socket.on('unexpected-response', (_request, { statusCode, statusMessage }) => {
      fail(`the handshake was refused with ${statusCode} ${statusMessage}`.trim());
      socket.terminate();
    });
    socket.on('error', (error) => {
      if (!error.message.includes('closed before the connection was established')) fail(error);
    });
    return socket;
  };
}
