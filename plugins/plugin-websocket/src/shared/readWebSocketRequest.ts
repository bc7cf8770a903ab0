import { type PelmBlock, readSocketRequest } from '@pelmor/sdk';

/** The WebSocket request of a section, or nothing when the section has none. */
export function readWebSocketRequest(section: PelmBlock) {
  const request = readSocketRequest(section);
  if (!request?.protocolType.startsWith('ws')) return undefined;
  const errorMessage = request.url
    ? undefined
    : 'The WebSocket request has no address. Write one behind WS or WSS.';
  return { ...request, errorMessage };
}
