import { ask, askAll, tell } from '../bridge';
import type { RequestState, SecureRequestPayload, SignalState } from '../records/request';
import { listenBeside } from './ipc';

export const requestMembers = {
  sendSecure: ask(
    'send-secure-request',
    (requestState: RequestState, signalState?: SignalState, run?: SecureRequestPayload['run']) => [
      { requestState, signalState, ...(run && { run }) },
    ],
  ),
  cancel: tell('request:cancel'),
  ...askAll('request:', 'readVariables', 'saveVariables', 'saveBody'),
  connectWss: ask('ws-connect'),
  sendMessage: ask('ws-send', (wsId: string, data: string | Uint8Array) => [{ wsId, data }]),
  pauseWss: tell('ws-pause'),
  resumeWss: tell('ws-resume', (wsId: string) => [{ wsId }]),
  closeWss: tell('ws-close'),
  clearClosedWss: ask('ws-clear-closed'),
  /** Any event, by its name. */
  listenSecure: listenBeside,
  connectGrpc: ask('grpc:connect'),
  sendGrpcMessage: ask('grpc:send'),
  endGrpc: ask('grpc:end'),
  cancelGrpc: ask('grpc:cancel'),
  closeGrpc: ask('grpc:close'),
  listGrpcMethods: ask('grpc:listMethods'),
  connectGraphQLSubscription: ask('connect-graphql-subscription'),
  closeGraphQLSubscription: ask('close-graphql-subscription', (subscriptionId: string, reason?: string) => [
    { subscriptionId, reason },
  ]),
};
