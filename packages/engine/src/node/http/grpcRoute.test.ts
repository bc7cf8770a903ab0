/*
 * Makes one real unary call over a channel opened with what `grpcRoute` returns. Server and proxy
 * both run on this machine, so the echoed answer and the proxy's record together show which way
 * the call went.
 */
import { Client, credentials, Server, ServerCredentials } from '@grpc/grpc-js';
import { expect, onTestFinished, test } from 'vitest';
import { forwardProxy } from '../testing/forwardProxy';
import { grpcRoute } from './grpcRoute';

test('a gRPC call goes through the proxy, which alone gets the credentials', async () => {
  const server = new Server();
  // `Buffer.from` in place of each serializer leaves messages as plain bytes, so the service needs
  // no generated message types.
  const asIs = { requestSerialize: Buffer.from, requestDeserialize: Buffer.from };
  const echo = {
    ...asIs,
    responseSerialize: Buffer.from,
    responseDeserialize: Buffer.from,
    path: '/test/Echo',
  };
  server.addService(
    { Echo: { ...echo, requestStream: false, responseStream: false } },
    {
      Echo: (call: { request: Buffer; getHost(): string }, done: (error: null, answer: Buffer) => void) =>
        done(null, Buffer.from(`${call.request} for ${call.getHost()}`)),
    },
  );
  const port = await new Promise<number>((resolve, reject) =>
    server.bindAsync('127.0.0.1:0', ServerCredentials.createInsecure(), (error, bound) =>
      error ? reject(error) : resolve(bound),
    ),
  );
  onTestFinished(() => server.forceShutdown());
  const proxy = await forwardProxy();
  const entry = {
    id: 'p',
    name: 'Office',
    host: '127.0.0.1',
    port: proxy.port,
    auth: true,
    username: 'ann',
    password: 'pw',
  };
  const settings = { proxy: { enabled: true, activeProxyId: 'p', proxies: [entry] } };

  const { target, options } = grpcRoute(settings, `grpc://127.0.0.1:${port}`);
  const client = new Client(target, credentials.createInsecure(), options);
  onTestFinished(() => client.close());
  const answer = await new Promise<Buffer | undefined>((resolve, reject) => {
    client.makeUnaryRequest(echo.path, Buffer.from, Buffer.from, Buffer.from('hello'), (error, value) =>
      error ? reject(error) : resolve(value),
    );
  });
  // The channel's target is the proxy, yet `getHost()` must name the server:
  // `grpc.default_authority` carries that name through the tunnel.
  expect(answer?.toString()).toBe(`hello for 127.0.0.1:${port}`);
  expect(proxy.seen).toEqual([
    [`CONNECT 127.0.0.1:${port}`, `Basic ${Buffer.from('ann:pw').toString('base64')}`],
  ]);
  // Without a proxy the target is the server itself: `grpcs:` without a port gives 443, and the
  // path `/x` is dropped.
  expect(grpcRoute({}, 'grpcs://api.test/x')).toEqual({ target: 'api.test:443', options: {} });
});
