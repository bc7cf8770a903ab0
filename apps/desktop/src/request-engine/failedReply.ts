import type { RequestState, SecureRequestReply } from '@pelmor/contract';

/** What a page is told about a request that could not be sent or got no answer. */
export function failedReply(request: RequestState, failure: unknown): SecureRequestReply {
  const error = errorText(failure);
  const { url, method = 'GET', protocolType, operationType, grpc } = request;
  switch (protocolType?.toLowerCase()) {
    case 'graphql':
      return {
        ok: false,
        status: 0,
        statusText: 'graphql-error',
        error,
        protocol: 'graphql',
        operationType,
        requestMeta: { url, method, headers: [] },
      };
    case 'grpc':
    case 'grpcs': {
      const { service = 'unknown', target = 'unknown', method: called = 'unknown' } = grpc ?? {};
      return {
        ok: false,
        status: 0,
        statusText: 'grpc-error',
        error,
        protocol: 'grpc',
        requestMeta: { url: url || 'grpc://unknown', method: called, service, target, headers: [] },
      };
    }
    case 'ws':
    case 'wss':
      return {
        ok: false,
        status: 0,
        wsId: null,
        error,
        protocol: 'ws',
        requestMeta: { url: url || 'ws://unknown', headers: [] },
      };
    default:
      return {
        ok: false,
        status: 0,
        statusText: error,
        error,
        protocol: protocolType ?? 'rest',
        protocolType: protocolType ?? 'rest',
        operationType,
        requestMeta: { method, url, headers: [], httpVersion: 'HTTP/1.1' },
      };
  }
}

function errorText(failure: unknown): string {
  if (!(failure instanceof Error)) return String(failure ?? 'Request failed');
  const cause = failure.cause instanceof Error && failure.cause.message;
  return [failure.message, cause].filter(Boolean).join(': ') || 'Request failed';
}
