import type { PluginContext, Stream, StreamControls, StreamHelpers } from '@pelmor/sdk/ui';
import { Square } from 'lucide-react';

const NORMAL_CLOSE = 1000;

/** Opens the stream view for a subscription's response. */
export function showSubscriptions(context: PluginContext): void {
  context.onProcessResponse((response) => {
    const { subscriptionId } = response;
    if (!subscriptionId) return;
    return context.helpers.from<StreamHelpers>('pelmor-request-blocks')?.showStream(response, {
      title: 'Subscription',
      connect: (stream) => connect(subscriptionId, stream, context.transport),
    });
  });
}

function connect(
  subscriptionId: string,
  stream: Stream,
  transport: PluginContext['transport'],
): StreamControls {
  /** Errors of a result leave the subscription open; one that a close follows is its reason. */
  let lastError: string | undefined;
  const fail = (detail: string) => stream.setState('Failed', { detail });

  stream.on('graphql-subscription-open', () => {
    stream.add('event', 'Connection opened');
    stream.setState('Open');
  });
  stream.on('graphql-subscription-data', ({ data, json = JSON.stringify(data ?? null) }) => {
    lastError = undefined;
    stream.add('received', json);
  });
  stream.on('graphql-subscription-error', ({ message }) => {
    lastError = message;
    stream.add('error', message);
  });
  stream.on('graphql-subscription-close', ({ code, reason }) => {
    if (lastError && code !== NORMAL_CLOSE) return fail(lastError);
    stream.add('event', `Connection closed: ${code} ${reason}`);
    stream.setState('Closed', { detail: `${code} ${reason}` });
  });
  stream.on('graphql-subscription-complete', () => {
    stream.add('event', 'Subscription completed');
    stream.setState('Closed', { detail: 'Subscription completed', isSuccess: !lastError });
  });
  transport.connectGraphQLSubscription(subscriptionId).then(
    ({ error }) => error && fail(error),
    ({ message }) => fail(message),
  );

  const close = () => transport.closeGraphQLSubscription(subscriptionId);
  return { close, actions: () => [{ label: 'Stop', icon: Square, run: close }] };
}
