import type { PluginContext, Stream, StreamControls, StreamHelpers } from '@pelmor/sdk/ui';
import { Square } from 'lucide-react';

/** The server or the user is done, also when it names no code or goes away. */
const NORMAL_CLOSES = [1000, 1001, 1005];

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
  let hasData = false;
  const fail = (detail: string) => stream.setState('Failed', { detail, status: 'Failed' });

  stream.on('graphql-subscription-open', () => {
    stream.add('event', 'Connection opened');
    stream.setState('Open');
  });
  stream.on('graphql-subscription-data', ({ data, json = JSON.stringify(data ?? null) }) => {
    lastError = undefined;
    hasData = true;
    stream.add('received', json);
  });
  stream.on('graphql-subscription-error', ({ message }) => {
    lastError = message;
    stream.add('error', message);
  });
  stream.on('graphql-subscription-close', ({ code = 1005, reason }) => {
    const isNormal = NORMAL_CLOSES.includes(code);
    if (lastError && !isNormal) return fail(lastError);
    const detail = `${code} ${reason}`;
    stream.add(isNormal ? 'event' : 'error', `Closed: ${detail}`);
    if (isNormal) stream.setState('Closed', { detail });
    else fail(detail);
  });
  stream.on('graphql-subscription-complete', () => {
    // A server that refuses a subscription with an error completes it at once.
    if (lastError && !hasData) return fail(lastError);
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
