import { messageOf, type ProbeResult } from '@pelmor/contract';
import { probeResult } from './probeResult';

const GRPC_PROBE_TIMEOUT_MS = 10_000;

/** Opens a gRPC channel once and closes it again; never fails. */
export async function probeGrpcChannel(
  { protocol, url }: { protocol: string; url: string },
  timeout = GRPC_PROBE_TIMEOUT_MS,
): Promise<ProbeResult> {
  const { Channel, connectivityState, credentials } = await import('@grpc/grpc-js');
  const start = performance.now();
  const secure = protocol === 'grpcs' || /^grpcs:/i.test(url);
  return new Promise((resolve) => {
    const timedOut = `Connection timed out after ${timeout}ms`;
    const settle = (error?: string) => resolve(probeResult(protocol, url, start, error));
    try {
      const channel = new Channel(
        url.replace(/^grpcs?:\/\//i, '').replace(/[/?#].*$/, ''),
        secure ? credentials.createSsl() : credentials.createInsecure(),
        {
          'grpc.enable_retries': 0,
          // The library would otherwise follow the proxy variables of the environment, as no other request does.
          'grpc.enable_http_proxy': 0,
          'grpc.initial_reconnect_backoff_ms': 100,
          'grpc.max_reconnect_backoff_ms': 500,
        },
      );
      const guard = setTimeout(() => end(timedOut), timeout + 500);
      const end = (error?: string) => {
        clearTimeout(guard);
        settle(error);
        channel.close();
      };
      const deadline = Date.now() + timeout;
      const look = () => {
        const state = channel.getConnectivityState(true);
        if (state === connectivityState.READY) end();
        else if (state === connectivityState.TRANSIENT_FAILURE || state === connectivityState.SHUTDOWN)
          end(`Channel in ${connectivityState[state]} state`);
        else channel.watchConnectivityState(state, deadline, (error) => (error ? end(timedOut) : look()));
      };
      look();
    } catch (error) {
      settle(messageOf(error));
    }
  });
}
