import { buildDispatcher, type TransportSettings } from './buildDispatcher';

export interface GrpcRoute {
  /** What the channel connects to. */
  target: string;
  options: Record<string, string | number>;
}

/**
 * How a gRPC channel reaches a server: through the active proxy, when it applies. The library would take a proxy
 * from the process environment, where every child process could read its password.
 */
export function grpcRoute(settings: TransportSettings, url: string): GrpcRoute {
  const { hostname, port, protocol } = new URL(url);
  const server = `${hostname}:${port || (protocol === 'grpcs:' ? 443 : 80)}`;
  const { proxy } = buildDispatcher(settings, url).dispatcher;
  if (!proxy) return { target: server, options: {} };
  const host = proxy.host.includes(':') ? `[${proxy.host}]` : proxy.host;
  return {
    target: `${host}:${proxy.port}`,
    options: {
      'grpc.enable_http_proxy': 0,
      'grpc.default_authority': server,
      'grpc.http_connect_target': `dns:${server}`,
      ...(proxy.credentials && { 'grpc.http_connect_creds': proxy.credentials }),
    },
  };
}
