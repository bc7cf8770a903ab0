import { mkdir, writeFile } from 'node:fs/promises';
import { createServer, type Server as HttpServer, type IncomingMessage } from 'node:http';
import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';
import * as grpc from '@grpc/grpc-js';
import { loadSync } from '@grpc/proto-loader';
import { useServer } from 'graphql-ws/use/ws';
import { onTestFinished } from 'vitest';
import { type WebSocket, WebSocketServer } from 'ws';
import { listenLocally } from './listenLocally';

// The copy that the server's library uses: the test runner would import another.
const { buildSchema }: typeof import('graphql') = createRequire(import.meta.url)('graphql');

/** Sends every message back. It refuses the path "/refused" with 401. */
export async function echoSocketServer(server: HttpServer = createServer()) {
  const clients: { socket: WebSocket; request: IncomingMessage; received: string[]; closeCode?: number }[] =
    [];
  const verifyClient = ({ req }: { req: IncomingMessage }) => req.url !== '/refused';
  new WebSocketServer({ server, verifyClient }).on('connection', (socket, request) => {
    const client: (typeof clients)[number] = { socket, request, received: [] };
    clients.push(client);
    // Passing the `binary` flag on makes a text message come back as text, though `bytes` is a
    // buffer in both cases.
    socket.on('message', (bytes, binary) => {
      client.received.push(String(bytes));
      socket.send(bytes, { binary });
    });
    socket.on('close', (closeCode) => Object.assign(client, { closeCode }));
  });
  // Closing the HTTP server does not end sockets that were upgraded to WebSocket, so they are cut
  // here.
  onTestFinished(() => {
    for (const { socket } of clients) socket.terminate();
  });
  return { host: `127.0.0.1:${await listenLocally(server)}`, clients };
}

/**
 * The keys are paths below the test's folder. The import inside the first file is resolved from
 * `protos`, which is why the loader gets that folder as its include directory.
 */
export const orderProtos = {
  'protos/shop/orders.proto': `syntax = "proto3";
package shop.v1;
import "shop/order.proto";
service Orders {
  rpc Get (Order) returns (Order);
  rpc Watch (Order) returns (stream Order);
  rpc Collect (stream Order) returns (Order);
  rpc Chat (stream Order) returns (stream Order);
}`,
  'protos/shop/order.proto': `syntax = "proto3";
package shop.v1;
message Order { int64 order_id = 1; string data = 2; }`,
};

interface Order {
  /**
   * A string because the loader is told `longs: String`, which keeps 64-bit ids exact; `keepCase`
   * keeps the underscore in the name.
   */
  order_id: string;
  data: string;
}
/**
 * One type for all four kinds of call: `request` is only set where the client sends a single
 * message, as in Get and Watch.
 */
type OrderCall = grpc.ServerDuplexStream<Order, Order> & { request: Order };
type Respond = grpc.sendUnaryData<Order>;

/** Serves `orderProtos`, which it writes into the folder. The data "fail" fails a call, and "hang" keeps it open. */
export async function orderServer(
  folder: string,
  credentials = grpc.ServerCredentials.createInsecure(),
  port = 0,
) {
  for (const [name, text] of Object.entries(orderProtos)) {
    await mkdir(dirname(join(folder, name)), { recursive: true });
    await writeFile(join(folder, name), text);
  }
  const definition = loadSync('shop/orders.proto', {
    includeDirs: [join(folder, 'protos')],
    keepCase: true,
    longs: String,
  });
  const calls: OrderCall[] = [];
  const failure = { code: grpc.status.NOT_FOUND, details: 'No such order' };
  const methods: Record<string, (call: OrderCall, respond: Respond) => void> = {
    Get({ request }, respond) {
      if (request.data !== 'hang') respond(request.data === 'fail' ? failure : null, request);
    },
    Watch(call) {
      // The order goes out before the data is looked at, so even "fail" delivers one message ahead
      // of its error.
      call.write(call.request);
      if (call.request.data === 'fail') call.emit('error', failure);
      else if (call.request.data !== 'hang') call.end();
    },
    // Answers only when the client has finished sending: "a" and then "b" give "a+b", and no
    // messages give an empty text.
    Collect(call, respond) {
      const texts: string[] = [];
      call.on('data', ({ data }) => texts.push(data));
      call.on('end', () => respond(null, { order_id: '0', data: texts.join('+') }));
    },
    Chat(call) {
      call.on('data', (order) => call.write(order));
      call.on('end', () => call.end());
    },
  };
  // -1 lifts the library's limit on the size of a received message.
  const server = new grpc.Server({ 'grpc.max_receive_message_length': -1 });
  // Wraps each method so that a call is listed before it runs, which makes a call that hangs or
  // fails visible too.
  const counted = Object.entries(methods).map(([name, method]) => [
    name,
    (call: OrderCall, respond: Respond) => {
      calls.push(call);
      method(call, respond);
    },
  ]);
  server.addService(definition['shop.v1.Orders'] as grpc.ServiceDefinition, Object.fromEntries(counted));
  // Port 0 lets the system choose, so the bound port is taken from the callback. A test can pass
  // that port again to start a server at the same address after `stop`.
  const bound = await new Promise<number>((resolve, reject) =>
    server.bindAsync(`127.0.0.1:${port}`, credentials, (error, chosen) =>
      error ? reject(error) : resolve(chosen),
    ),
  );
  // A graceful shutdown would wait for calls that "hang" keeps open.
  onTestFinished(() => server.forceShutdown());
  return { host: `127.0.0.1:${bound}`, port: bound, calls, stop: () => server.forceShutdown() };
}

/** `tick(name)` sends its name once and stays open; `once` sends one value and completes. */
export async function subscriptionServer() {
  const server = createServer();
  const sockets = new WebSocketServer({ server });
  const parameters: unknown[] = [];
  const subscription = {
    async *tick({ name }: { name: string }) {
      yield { tick: name };
      // This promise never settles, so the subscription sends no completion of its own.
      await new Promise(() => {});
    },
    async *once() {
      yield { once: 1 };
    },
  };
  useServer(
    {
      schema: buildSchema(
        'type Query { a: Int } type Subscription { tick(name: String): String, once: Int }',
      ),
      roots: { subscription },
      // The library reads the return value as its decision on the connection, so `void` drops the
      // number that `push` returns.
      onConnect: ({ connectionParams }) => void parameters.push(connectionParams),
    },
    sockets,
  );
  onTestFinished(() => {
    for (const socket of sockets.clients) socket.terminate();
  });
  return { host: `127.0.0.1:${await listenLocally(server)}`, parameters, sockets: sockets.clients };
}
