import type { Client, ServiceError } from '@grpc/grpc-js';
import { withoutTlsSource } from './requestFailure';

/** The library gives no reason when its tunnel fails, and only then; that of a failed handshake names source files. */
function withReason(failure: ServiceError): ServiceError {
  const reason = "The proxy didn't connect to the server. Check both addresses and the proxy's login";
  for (const key of ['message', 'details'] as const)
    failure[key] = withoutTlsSource(
      failure[key].replace('Last error: undefined', reason).replace(/ Resolution note: $/, ''),
    );
  return failure;
}

/**
 * Rejects as soon as the server can't be reached. The library's `waitForReady` would try on until the deadline without
 * saying why, and it wakes a channel that is closed meanwhile, which then connects again and again for good.
 */
export async function waitUntilGrpcReady(
  client: Client,
  limit: number,
  lateReason = 'Failed to connect before the deadline',
): Promise<void> {
  const { connectivityState, status } = await import('@grpc/grpc-js');
  const deadline = Date.now() + limit;
  const channel = client.getChannel();
  const currentState = () => channel.getConnectivityState(false);
  if (currentState() === connectivityState.IDLE) channel.getConnectivityState(true);
  return new Promise((resolve, reject) => {
    const look = (late?: Error) => {
      const state = currentState();
      if (state === connectivityState.READY) return resolve();
      if (state === connectivityState.SHUTDOWN) return reject(new Error('The channel has been closed'));
      if (late) return reject(new Error(lateReason));
      channel.watchConnectivityState(state, deadline, look);
      if (state === connectivityState.TRANSIENT_FAILURE)
        // Only a call learns the reason. On a failed channel it goes nowhere.
        client.makeUnaryRequest(
          '/grpc.health.v1.Health/Check',
          (bytes: Buffer) => bytes,
          (bytes) => bytes,
          Buffer.alloc(0),
          (failure) => {
            if (failure?.code === status.UNAVAILABLE) reject(withReason(failure));
          },
        );
    };
    look();
  });
}
