import type { ProbeResult, RequestState } from '@pelmor/contract';
import { probeGrpcChannel } from '../probes/probeGrpcChannel';
import { probeWebSocket } from '../probes/probeWebSocket';
import { jsonReply } from './jsonReply';
import type { ResolvedRequest } from './resolveRequest';
import type { HttpKindResult } from './sendTypes';

type ProbedProtocol = 'ws' | 'wss' | 'grpc' | 'grpcs';

/** Tries the connection once and answers like an HTTP request. */
export async function probeReply(
  protocol: ProbedProtocol,
  { url, headers }: ResolvedRequest,
  state: RequestState,
): Promise<HttpKindResult> {
  const list = Object.entries(headers).map(([key, value]) => ({ key, value }));
  const isGrpc = protocol === 'grpc' || protocol === 'grpcs';
  const probe: ProbeResult = isGrpc
    ? await probeGrpcChannel({ protocol, url })
    : await probeWebSocket({ protocol, url, headers: list.map((header) => ({ ...header, enabled: true })) });
  const { connected, durationMs, error } = probe;
  const success = isGrpc ? { status: 200, text: 'Connected' } : { status: 101, text: 'Switching Protocols' };
  const { service, method } = (isGrpc && state.grpc) || {};
  return jsonReply({
    status: connected ? success.status : 0,
    statusText: connected ? success.text : error || 'Connection Failed',
    body: { connected, protocol, url, durationMs, ...compact({ service, method, error }) },
    protocol,
    requestMeta: {
      method: isGrpc ? 'GRPC' : protocol.toUpperCase(),
      url,
      headers: list,
      httpVersion: isGrpc ? 'gRPC' : 'WS',
    },
  });
}

const compact = (record: Record<string, string | undefined>) =>
  Object.fromEntries(Object.entries(record).filter(([, value]) => value));
