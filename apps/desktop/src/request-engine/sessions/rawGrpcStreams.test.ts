/*
 * Drives raw gRPC streams through the test core against a real local server that echoes bytes
 * without knowing a schema. The server hands back each frame as it came, so the tests see exactly
 * what was put on the wire. They cover the path from opening to a server's error, the two ways in
 * which opening fails, and the length prefix of a long message.
 */
import { Server, ServerCredentials, type ServerDuplexStream } from '@grpc/grpc-js';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { startTestCore, type TestCore } from '../../testing/startTestCore';
import { frameGrpcMessage } from './rawGrpcStreams';

type Talk = ServerDuplexStream<Buffer, Buffer>;

let core: TestCore;
let address: string;
const server = new Server();
const metadata: unknown[] = [];

beforeAll(async () => {
  core = await startTestCore();
  // Used for all four conversions, so the server passes on the framed bytes unchanged.
  const same = (bytes: Buffer) => bytes;
  server.addService(
    {
      talk: {
        path: '/chat.Rooms/Talk',
        requestStream: true,
        responseStream: true,
        requestSerialize: same,
        requestDeserialize: same,
        responseSerialize: same,
        responseDeserialize: same,
      },
    },
    {
      talk: (call: Talk) => {
        metadata.push(call.metadata.get('x-room'));
        // The text starts at offset 2, after the tag byte and a length that fits in one byte.
        // "fail" makes the server end the call with status 9.
        call.on('data', (bytes: Buffer) => {
          if (bytes.toString('utf8', 2) === 'fail') call.emit('error', { code: 9, details: 'No more talk' });
          else call.write(bytes);
        });
      },
    },
  );
  const port = await new Promise<number>((resolve, reject) =>
    server.bindAsync('127.0.0.1:0', ServerCredentials.createInsecure(), (failure, bound) =>
      failure ? reject(failure) : resolve(bound),
    ),
  );
  address = `grpc://127.0.0.1:${port}`;
});
afterAll(async () => {
  server.forceShutdown();
  await core.close();
});

test('bytes go to a method that only the address names, and come back', async () => {
  // The wait is set up before the action that causes the event, here and below, so an early event
  // isn't missed.
  const opened = core.next('ws-open');
  const headers = { 'x-room': 'blue', 'x-none': null } as unknown as Record<string, string>;
  // "%61" is an escaped "a", so the server finds its method only if the path is decoded. The null
  // header must be left out.
  const reply = await core.bridge.sendRequest(`${address}/chat.Rooms/T%61lk`, { headers });
  expect(reply).toMatchObject({
    ok: true,
    protocol: 'grpc',
    requestMeta: { method: '/chat.Rooms/Talk' },
  });
  const grpcId = reply.grpcId ?? '';
  expect((await opened)[0]).toMatchObject({ grpcId, protocols: ['grpc'] });
  expect(metadata).toEqual([['blue']]);

  const received = core.next('ws-message');
  core.bridge.request.sendMessage(grpcId, 'hé');
  // "hé" is three bytes in UTF-8, hence the length 3. The echo arrives with its frame still on,
  // because received bytes aren't unwrapped.
  expect((await received)[0]).toEqual({ grpcId, data: new Uint8Array([0x0a, 3, 0x68, 0xc3, 0xa9]) });

  const failed = core.next('ws-error');
  core.bridge.request.sendMessage(grpcId, 'fail');
  expect((await failed)[0]).toMatchObject({ grpcId, code: 9, details: 'No more talk' });
});

test('a stream without a method or a server says so', async () => {
  // The path "/" names no method, so the request is refused before any connection or id exists.
  expect(await core.bridge.sendRequest(`${address}/`, {})).toEqual({
    status: 0,
    statusText: 'grpc-method-required',
  });
  const told = core.next('ws-error');
  // The failure is told twice, in the reply and as an event, and both carry the same id.
  const reply = await core.bridge.sendRequest('grpc://127.0.0.1:9/a.B/C', {});
  expect(reply).toMatchObject({ ok: false, error: expect.any(String), requestMeta: { insecure: true } });
  expect((await told)[0]).toMatchObject({ grpcId: reply.grpcId });
});

test('the length of a long message takes several bytes', () => {
  // 300 is 2 × 128 + 44: first 44 with the top bit set (0xac), then 2. The fourth byte is already
  // content.
  expect([...frameGrpcMessage(new Uint8Array(300)).subarray(0, 4)]).toEqual([0x0a, 0xac, 0x02, 0]);
});
