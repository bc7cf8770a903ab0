import { grpcChannels, requestChannels, subscriptionChannels, webSocketChannels } from '@pelmor/contract';
import { registerChannels, registerUnavailable } from '../ipc/registerChannels';
import { getUserSettings } from '../settings/userSettings';
import { sendRawRequest } from './sendRawRequest';
import { sendSecure } from './sendSecure';

export function registerRequestHandlers(): void {
  registerChannels(requestChannels, {
    'send-request': (_event, payload) => sendRawRequest(payload, getUserSettings()),
    'send-secure-request': (event, payload) => sendSecure(payload, event),
  });
  registerUnavailable(webSocketChannels, 'WebSocket sessions');
  registerUnavailable(grpcChannels, 'gRPC calls');
  registerUnavailable(subscriptionChannels, 'GraphQL subscriptions');
}
