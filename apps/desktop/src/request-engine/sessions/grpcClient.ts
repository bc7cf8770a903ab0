import type { Client, Metadata } from '@grpc/grpc-js';
import { grpcRoute, type TransportSettings } from '@pelmor/engine/node';

export const grpcTarget = ({ hostname, port, protocol }: URL): string =>
  `${hostname}:${port || (protocol === 'grpc:' ? 80 : 443)}`;

/** As of a WebSocket's. One message may say that it has 4 GB. */
const MOST_BYTES_OF_MESSAGE = 100 * 1024 * 1024;

/** A channel with the proxy and the TLS choice of the settings. It connects when it is first used. */
export async function createGrpcClient(
  url: URL,
  isSecure: boolean,
  settings: TransportSettings,
): Promise<Client> {
  const { Client, credentials } = await import('@grpc/grpc-js');
  const route = grpcRoute(settings, url.href);
  const rejectUnauthorized = !settings.requests?.disable_tls_verification;
  return new Client(
    route.target,
    isSecure ? credentials.createSsl(null, null, null, { rejectUnauthorized }) : credentials.createInsecure(),
    {
      'grpc.default_authority': url.hostname,
      'grpc.enable_http_proxy': 0,
      'grpc.max_receive_message_length': MOST_BYTES_OF_MESSAGE,
      // A shared connection would pass on the wait after an earlier failure, though the server is back.
      'grpc.use_local_subchannel_pool': 1,
      ...route.options,
    },
  );
}

export const asBytes = (bytes: Buffer): Buffer => bytes;

/** They are about an HTTP/1 connection. The library would never send a call that has one, and say nothing. */
const CONNECTION_HEADERS =
  /^(connection|proxy-connection|keep-alive|transfer-encoding|upgrade|http2-settings|content-length)$/i;

/** The value of a name that ends with "-bin" is written in Base64. */
export async function grpcMetadata(headers: readonly { key: string; value: string }[]): Promise<Metadata> {
  const metadata = new (await import('@grpc/grpc-js')).Metadata();
  for (const { key, value } of headers) {
    if (CONNECTION_HEADERS.test(key)) continue;
    try {
      metadata.set(key, /-bin$/i.test(key) ? Buffer.from(value, 'base64') : value);
    } catch {
      // The library's own message would quote the value, which may be a credential.
      throw new Error(
        `The header "${key}" can't be gRPC metadata: its name or value has characters that aren't allowed.`,
      );
    }
  }
  return metadata;
}
