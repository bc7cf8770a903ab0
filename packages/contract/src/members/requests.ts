import { ask, askAll, send } from '../bridge';
import type { RequestState, SecureRequestPayload, SignalState } from '../records/request';
import { listenBeside } from './ipc';

export const requestMembers = {
  sendSecure: ask(
    'send-secure-request',
    (requestState: RequestState, signalState?: SignalState, run?: SecureRequestPayload['run']) => [
      { requestState, signalState, ...(run && { run }) },
    ],
  ),
  cancel: send('request:cancel'),
  ...askAll('request:', 'readVariables', 'saveVariables', 'saveBody'),
  connectWss: ask('ws-connect'),
  sendMessage: ask('ws-send', (wsId: string, data: string | Uint8Array) => [{ wsId, data }]),
  pauseWss: send('ws-pause'),
  resumeWss: send('ws-resume', (wsId: string) => [{ wsId }]),
  closeWss: send('ws-close'),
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
