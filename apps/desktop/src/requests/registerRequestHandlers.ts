/*
 * Connects the request channels to the functions that answer them. WebSocket sessions, gRPC calls
 * and GraphQL subscriptions are registered as unavailable, except for sending and closing, which
 * raw gRPC streams need too.
 */
import { grpcChannels, requestChannels, subscriptionChannels, webSocketChannels } from '@pelmor/contract';
import { registerChannels, registerUnavailable } from '../ipc/registerChannels';
import { getUserSettings } from '../settings/userSettings';
import { closeRawGrpcStream, sendToRawGrpcStream } from './rawGrpcStreams';
import { currentScope, readRequestVariables, saveRequestVariables } from './requestScope';
import { saveBody } from './saveBody';
import { sendRawRequest } from './sendRawRequest';
import { cancelRequest, sendSecure } from './sendSecure';

export function registerRequestHandlers(): void {
  // The settings are read at each raw request, so a change counts from the next one on. Reading
  // variables falls back to the scope of the window; saving them takes the scope it is given.
  registerChannels(requestChannels, {
    'send-request': (_event, payload) => sendRawRequest(payload, getUserSettings()),
    'send-secure-request': (event, payload) => sendSecure(payload, event),
    'request:cancel': (_event, runId) => cancelRequest(runId),
    'request:readVariables': (event, documentPath, scope) =>
      readRequestVariables(scope ?? currentScope(event), documentPath),
    'request:saveVariables': (_event, values, scope) => saveRequestVariables(scope, values),
    'request:saveBody': saveBody,
  });
  registerUnavailable(webSocketChannels, 'WebSocket sessions', {
    'ws-send': (_event, { wsId, data }) => sendToRawGrpcStream(wsId, data),
    'ws-close': (_event, { wsId }) => closeRawGrpcStream(wsId),
  });
  registerUnavailable(grpcChannels, 'gRPC calls');
  registerUnavailable(subscriptionChannels, 'GraphQL subscriptions');
}
