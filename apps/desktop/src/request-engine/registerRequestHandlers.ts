import { requestChannels } from '@pelmor/contract';
import { registerChannels } from '../ipc/registerChannels';
import { getUserSettings } from '../settings/userSettings';
import { currentScope, readRequestVariables, saveRequestVariables } from './requestScope';
import { saveBody } from './saveBody';
import { sendRawRequest } from './sendRawRequest';
import { cancelRequest, sendSecure } from './sendSecure';
import { registerSubscriptionChannels } from './sessions/graphqlSubscriptions';
import { registerGrpcChannels } from './sessions/grpcSessions';
import { startSessionSweeper } from './sessions/SessionTable';
import { registerWebSocketChannels } from './sessions/webSocketSessions';

export function registerRequestHandlers(): void {
  registerChannels(requestChannels, {
    'send-request': (event, payload) => sendRawRequest(payload, getUserSettings(), event.page),
    'send-secure-request': (event, payload) => sendSecure(payload, event),
    'request:cancel': (_event, runId) => cancelRequest(runId),
    'request:readVariables': (event, documentPath, scope) =>
      readRequestVariables(event.window, scope ?? currentScope(event), documentPath),
    'request:saveVariables': (_event, values, scope) => saveRequestVariables(scope, values),
    'request:saveBody': saveBody,
  });
  registerWebSocketChannels();
  registerGrpcChannels();
  registerSubscriptionChannels();
  startSessionSweeper();
}
