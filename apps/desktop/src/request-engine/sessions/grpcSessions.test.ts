/*
 * Runs gRPC calls of all four kinds through the session core against a local order server, and
 * checks the events, the replies and what the server received. `send` registers a call from a
 * proto file and `connect` also connects it, returning the id that the later requests need.
 * Further tests cover cancelling, reconnecting, a proxy that refuses, TLS and the reading of proto
 * files.
 */
import { writeFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import { join } from 'node:path';
import { ServerCredentials } from '@grpc/grpc-js';
import type { GrpcCallType, GrpcRequestConfig } from '@pelmor/contract';
import { waitUntilGrpcReady } from '@pelmor/engine/node';
import { listenLocally } from '@pelmor/engine/node/testing/listenLocally';
import { selfSignedCertificate } from '@pelmor/engine/node/testing/selfSignedCertificate';
import { orderServer } from '@pelmor/engine/node/testing/streamServers';
import { expect, test, vi } from 'vitest';
import { startSessionCore } from '../../testing/startSessionCore';
import { createGrpcClient } from './grpcClient';

const protoFilePath = 'protos/shop/orders.proto';
/**
 * Serves twice: `send` takes the call type from it, and the test of the proto files expects
 * exactly this list from the parser.
 */
const CALL_TYPES: Record<string, GrpcCallType> = {
  Get: 'unary',
  Watch: 'server_streaming',
  Collect: 'client_streaming',
  Chat: 'bidirectional_streaming',
};

async function start(credentials?: ServerCredentials) {
  const started = await startSessionCore();
  const server = await orderServer(started.project, credentials);
  const send = (method: string, grpc: GrpcRequestConfig = {}) =>
    started.request.sendSecure({
      url: `${credentials ? 'grpcs' : 'grpc'}://${server.host}`,
      headers: [
        { key: 'Authorization', value: 'Bearer {{token}}' },
        // As a folder's other requests may want it.
        { key: 'Connection', value: 'keep-alive' },
      ],
      grpc: {
        protoFilePath,
        package: 'shop.v1',
        service: 'Orders',
        method,
        callType: CALL_TYPES[method],
        ...grpc,
      },
      metadata: started.metadata,
    });
  const connect = async (method: string, grpc?: GrpcRequestConfig) => {
    const grpcId = (await send(method, grpc)).grpcId ?? '';
    await started.request.connectGrpc(grpcId);
    return grpcId;
  };
  return { ...started, ...server, send, connect };
}

/**
 * Shortens `grpc-stream-closed` to `closed`, so that the order of events can be compared as a
 * plain list.
 */
const names = (events: { event: string }[]) => events.map(({ event }) => event.replace('grpc-stream-', ''));

test('a unary call has filled metadata, long numbers and large answers, and is replayed whole', async () => {
  const { request, connect, send, calls, until } = await start();
  const id = await connect('Get', { metadata: { 'x-key': '{{token}}' } });
  // The id is 2^53 + 1. It is sent below as a bare number in JSON text, since an object literal
  // would round it, and it comes back as a string, which keeps all its digits.
  const data = { order_id: '9007199254740993', data: 'x' };
  const reply = await request.sendGrpcMessage(id, `{"order_id": 9007199254740993, "data": "${data.data}"}`);
  expect(reply).toMatchObject({ ok: true, data });
  expect(calls.map(({ metadata }) => metadata.getMap())).toMatchObject([
    { authorization: 'Bearer secret', 'x-key': 'secret' },
  ]);
  expect(names(await until('grpc-stream-closed'))).toEqual(['sent', 'response', 'end', 'closed']);
  // A unary session outlives its call: connecting again replays the answer, where a finished
  // stream is no longer found.
  await request.connectGrpc(id);
  expect((await until('grpc-stream-response'))[0]).toMatchObject({ data, type: 'request', isReplayed: true });
  // 4,200,000 characters exceed the library's default limit of 4 MB (4,194,304 bytes) for a
  // received message, so this passes only with the raised limit.
  expect((await request.sendGrpcMessage(id, { data: 'x'.repeat(4_200_000) })).ok).toBe(true);
  expect((await send('Get', { metadata: { a: '{{missing}}' } })).error).toContain('`missing`');
});

// The last column is the number of calls that reach the server. It is 0 where the message is
// refused before it is sent; `[]` is valid JSON but not an object.
test.each([
  ['Get', '{"data": "fail"}', ['sent', 'error'], '5 NOT_FOUND: No such order', 1],
  ['Watch', '{"data": "fail"}', ['open', 'sent', 'data', 'error'], '5 NOT_FOUND: No such order', 1],
  ['Get', '{data', ['error'], 'The message is not valid JSON', 0],
  ['Watch', '[]', ['open', 'error'], 'The message must be a JSON object.', 0],
])('%s with %s fails once, with its own reason', async (method, payload, heard, error, count) => {
  const { request, connect, calls, until, events } = await start();
  const id = await connect(method);
  await request.sendGrpcMessage(id, payload);
  const told = await until('grpc-stream-error');
  await request.closeGrpc(id);
  // Events that arrive after the error are added, so a second error or an extra end caused by
  // closing would break the match.
  expect(names([...told, ...events])).toEqual(heard);
  expect(told.at(-1)?.error).toContain(error);
  expect(calls).toHaveLength(count);
});

// Collect answers once, with all its messages joined, while Chat answers each message by itself.
test.each([
  ['Watch', ['a'], ['a']],
  ['Collect', ['a', 'b'], ['a+b']],
  ['Chat', ['a', 'b'], ['a', 'b']],
])('%s streams in one call', async (method, sent, received) => {
  const { request, connect, calls, until } = await start();
  const id = await connect(method);
  for (const data of sent) await request.sendGrpcMessage(id, { data });
  await request.endGrpc(id);
  const told = await until('grpc-stream-closed');
  // A streamed answer arrives as `data` and the single answer of Collect as `response`, so both
  // are picked. The `order_id` was never sent and comes back as its default, the string "0".
  expect(told.filter(({ event }) => /data|response/.test(event)).map(({ data }) => data)).toEqual(
    received.map((data) => ({ order_id: '0', data })),
  );
  expect(told.at(-2)?.reason).toBe('Stream completed');
  expect(calls).toHaveLength(1);
  expect((await request.connectGrpc(id))?.error).toBe('gRPC session not found');
});

test.each(['Get', 'Watch', 'Chat'])('%s is cancelled without an error', async (method) => {
  const { request, connect, calls, events } = await start();
  const id = await connect(method);
  // Not awaited yet, because the call hangs until it is cancelled.
  const sending = request.sendGrpcMessage(id, { data: 'hang' });
  // The call must have reached the server first, or `calls[0]` would have no cancellation to show.
  await expect.poll(() => calls.length).toBe(1);
  expect(await request.cancelGrpc(id)).toEqual({ ok: true });
  await sending;
  await expect.poll(() => calls[0]?.cancelled).toBe(true);
  // With the ordinary events filtered out, one `cancelled` must remain: no error, and no second
  // end.
  expect(names(events).filter((name) => !['open', 'sent', 'data'].includes(name))).toEqual(['cancelled']);
});

test('a message that starts a call is written', async () => {
  const { request, connect, until } = await start();
  const id = await connect('Chat');
  // Ends the stream that connecting opened, so the next message finds none and has to start a call
  // itself. The test then checks that this very message is delivered, not just used to open the
  // stream.
  await request.cancelGrpc(id);
  expect((await request.sendGrpcMessage(id, { data: 'first' })).message).toBe(
    'Bidirectional streaming started',
  );
  expect((await until('grpc-stream-data')).at(-1)?.data).toMatchObject({ data: 'first' });
});

test('a failed connect says why, and the next one connects', async () => {
  const { request, send, stop, project, port } = await start();
  stop();
  const id = (await send('Chat')).grpcId ?? '';
  expect((await request.connectGrpc(id))?.error).toContain('ECONNREFUSED');
  // A new server on the same port. The same id must now connect, without being registered again
  // after the failure.
  const { calls } = await orderServer(project, undefined, port);
  expect(await request.connectGrpc(id)).toMatchObject({ ok: true, callType: 'bidirectional_streaming' });
  await expect.poll(() => calls.length).toBe(1);
});

test('a proxy that gives no tunnel is named as the reason, and the closed channel stays closed', async () => {
  const proxy = createServer().on('connect', (_request, socket) => socket.end('HTTP/1.1 407 No\r\n\r\n'));
  const entry = { id: 'p', name: 'Office', host: '127.0.0.1', port: await listenLocally(proxy), auth: false };
  const settings = { proxy: { enabled: true, activeProxyId: 'p', proxies: [entry] } };
  const client = await createGrpcClient(new URL('grpc://a.test:1'), false, settings);
  await expect(waitUntilGrpcReady(client, 10_000)).rejects.toThrow("The proxy didn't connect to the server.");
  // Watched only from here on, after the failed attempt. `getConnectivityState(true)` asks a
  // channel to connect, which closing the client must not do.
  const connects = vi.spyOn(client.getChannel(), 'getConnectivityState');
  client.close();
  expect(connects).not.toHaveBeenCalledWith(true);
});

test('grpcs means TLS on any port', async () => {
  const { key, cert } = await selfSignedCertificate();
  const pair = { private_key: Buffer.from(key), cert_chain: Buffer.from(cert) };
  const { core, request, connect } = await start(ServerCredentials.createSsl(null, [pair]));
  // Without the setting, the self-signed certificate is refused. The dot in the pattern allows for
  // both spellings, with a hyphen and with a space.
  expect((await request.sendGrpcMessage(await connect('Get'), '')).error).toMatch(/self.signed/);
  await core.bridge.userSettings.set({ requests: { disable_tls_verification: true } });
  // Registered and connected anew after the setting was changed, and now the same certificate is
  // accepted.
  expect((await request.sendGrpcMessage(await connect('Get'), '')).ok).toBe(true);
});

test('proto files list their methods, or say what is wrong with them', async () => {
  const { request, project, send, connect } = await start();
  // The path is found in the project even with a leading slash.
  const methods = await request.listGrpcMethods(`/${protoFilePath}`);
  expect(Object.fromEntries(methods.map(({ method, callType }) => [method, callType]))).toEqual(CALL_TYPES);
  expect(JSON.parse(methods[0]?.example ?? '')).toEqual({ order_id: 0, data: '' });

  const list = async (text: string) => {
    await writeFile(join(project, 'a.proto'), `syntax = "proto3";\n${text}`);
    return request.listGrpcMethods('a.proto');
  };
  await expect(list('import "gone.proto";')).rejects.toThrow('The import "gone.proto" of a.proto');
  await expect(list('message {')).rejects.toThrow('line 2');
  await expect(list('import "google/protobuf/descriptor.proto"; message A { B b = 1; }')).rejects.toThrow(
    "'B'",
  );
  const annotated =
    'import "google/api/http.proto"; import "google/api/annotations.proto"; import "google/protobuf/empty.proto"; service S { rpc Get (google.protobuf.Empty) returns (google.protobuf.Empty) { option (google.api.http) = { get: "/a" }; } }';
  expect(await list(annotated)).toMatchObject([{ service: 'S', method: 'Get' }]);
  // `A` contains itself, so building the example message has to stop somewhere. Without a package
  // the name is the empty string.
  expect(await list('message A { A next = 1; } service Orders { rpc Get (A) returns (A); }')).toMatchObject([
    { package: '' },
  ]);
  // Uses the file as the last `list` call left it. With no package the path is `/Orders/Get`,
  // which the server, offering `shop.v1.Orders`, doesn't know.
  const plain = await connect('Get', { protoFilePath: 'a.proto', package: '' });
  expect((await request.sendGrpcMessage(plain, '')).error).toContain(
    'does not implement the method /Orders/Get',
  );
  expect((await send('Get', { protoFilePath: '/elsewhere/a.proto' })).statusText).toBe(
    'grpc-proto-not-found',
  );
});
