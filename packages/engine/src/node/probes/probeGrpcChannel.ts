import type { Client } from '@grpc/grpc-js';
import { messageOf, type ProbeResult } from '@pelmor/contract';
import { waitUntilGrpcReady } from '../http/waitUntilGrpcReady';
import { probeResult } from './probeResult';

const GRPC_PROBE_TIMEOUT_MS = 10_000;

/** Opens a gRPC channel once and closes it again; never fails. */
export async function probeGrpcChannel(
  { protocol, url }: { protocol: string; url: string },
  timeout = GRPC_PROBE_TIMEOUT_MS,
): Promise<ProbeResult> {
  const { Client, credentials } = await import('@grpc/grpc-js');
  const start = performance.now();
  const secure = protocol === 'grpcs' || /^grpcs:/i.test(url);
  let client: Client | undefined;
  try {
    client = new Client(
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
    await waitUntilGrpcReady(client, timeout, `Connection timed out after ${timeout}ms`);
    return probeResult(protocol, url, start);
  } catch (error) {
    return probeResult(protocol, url, start, messageOf(error));
  } finally {
    client?.close();
  }
}
