import { createServer } from 'node:net';
import { Server, ServerCredentials } from '@grpc/grpc-js';
import { expect, onTestFinished, test } from 'vitest';
import { WebSocketServer } from 'ws';
import { listenLocally } from '../testing/listenLocally';
import { selfSignedCertificate } from '../testing/selfSignedCertificate';
import { probeGrpcChannel } from './probeGrpcChannel';
import { probeWebSocket } from './probeWebSocket';

test('a WebSocket that opens is a success, with its variables filled and only enabled headers', async () => {
  const server = new WebSocketServer({ port: 0, host: '127.0.0.1' });
  await new Promise((done) => server.once('listening', done));
  onTestFinished(() => server.close());
  const address = server.address();
  const port = typeof address === 'object' ? address?.port : undefined;
  const asked = new Promise((resolve) =>
    server.once('connection', (_socket, { headers }) => resolve(headers)),
  );
  const headers = [
    { key: 'X-Name', value: '{{ name }}', enabled: true },
    { key: 'X-Off', value: '1', enabled: false },
  ];
  const request = { protocol: 'ws', url: 'ws://127.0.0.1:{{ port }}/', headers };
  const result = await probeWebSocket(request, { port, name: 'Ada' });
  expect(result).toMatchObject({ connected: true, url: `ws://127.0.0.1:${port}/` });
  expect(await asked).toMatchObject({ 'x-name': 'Ada' });
  expect(await asked).not.toHaveProperty('x-off');
});

test('a server that never answers ends both probes at their limit', async () => {
  const server = createServer((socket) => socket.on('error', () => {}));
  const target = `127.0.0.1:${await listenLocally(server)}`;
  const failed = { connected: false, error: 'Connection timed out after 100ms' };
  expect(await probeWebSocket({ protocol: 'ws', url: `ws://${target}` }, {}, 100)).toMatchObject(failed);
  expect(await probeGrpcChannel({ protocol: 'grpc', url: `grpc://${target}` }, 100)).toMatchObject(failed);
});

test('grpc is plain and grpcs always encrypted', async () => {
  const { key, cert } = await selfSignedCertificate();
  const pair = { private_key: Buffer.from(key), cert_chain: Buffer.from(cert) };
  const start = async (credentials: ServerCredentials) => {
    const server = new Server();
    onTestFinished(() => server.forceShutdown());
    return new Promise<number>((resolve, reject) =>
      server.bindAsync('127.0.0.1:0', credentials, (error, port) => (error ? reject(error) : resolve(port))),
    );
  };
  const plain = await start(ServerCredentials.createInsecure());
  const secure = await start(ServerCredentials.createSsl(null, [pair]));
  const probe = (protocol: string, port: number) =>
    probeGrpcChannel({ protocol, url: `${protocol}://127.0.0.1:${port}` });
  expect(await probe('grpc', plain)).toMatchObject({ connected: true });
  expect(await probe('grpcs', plain)).toMatchObject({ error: expect.stringContaining('TLS') });
  // Encrypted, and refused for a certificate that nobody vouches for.
  expect(await probe('grpcs', secure)).toMatchObject({ error: expect.stringMatching(/self.signed/) });
});
