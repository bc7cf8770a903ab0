/*
 * Runs GraphQL subscriptions through the session core against local servers and checks the events
 * that the windows would get. `send` only registers a subscription, while `subscribe` also
 * connects it and returns its id. The tests cover replacing, exact numbers and the ways in which a
 * subscription can end.
 */
import { createServer } from 'node:http';
import { listenLocally } from '@pelmor/engine/node/testing/listenLocally';
import { subscriptionServer } from '@pelmor/engine/node/testing/streamServers';
import { expect, test } from 'vitest';
import { WebSocketServer } from 'ws';
import { startSessionCore } from '../../testing/startSessionCore';

async function start() {
  const [started, server] = await Promise.all([startSessionCore(), subscriptionServer()]);
  const { request, metadata } = started;
  const send = (body: string, url = `http://${server.host}/a/long/path/to/graphql`) =>
    request.sendSecure({
      url,
      body,
      protocolType: 'graphql',
      operationType: 'subscription',
      headers: [
        { key: 'Authorization', value: '{{token}}' },
        { key: 'Off', value: '1', enabled: false },
      ],
      metadata,
    });
  const subscribe = async (fields: string, url?: string) => {
    const id =
      (await send(JSON.stringify({ query: `subscription { ${fields} }` }), url)).subscriptionId ?? '';
    await request.connectGraphQLSubscription(id);
    return id;
  };
  return { ...started, ...server, send, subscribe };
}

test('two subscriptions run on one endpoint, and only the same one is replaced', async () => {
  const { request, subscribe, until, events, parameters, sockets } = await start();
  const first = await subscribe('tick(name: "a")');
  await until('graphql-subscription-data');
  const second = await subscribe('tick(name: "b")');
  expect((await until('graphql-subscription-data')).at(-1)).toMatchObject({
    subscriptionId: second,
    data: { tick: 'b' },
  });
  expect(sockets.size).toBe(2);
  // The comparison is exact: the variable in the header is filled in, and the header that is
  // switched off must be absent.
  expect(parameters[0]).toEqual({ Authorization: 'secret' });

  // The id is derived from the address and the operation, so the same fields lead to the same id
  // and the running subscription is closed first.
  expect(await subscribe('tick(name: "a")')).toBe(first);
  expect((await until('graphql-subscription-data'))[0]).toMatchObject({
    reason: 'Replaced by new subscription',
  });
  // The end of the connection that is given up must not hit the new one.
  await request.connectGraphQLSubscription(first);
  await until('graphql-subscription-data');
  await expect.poll(() => sockets.size).toBe(2);
  // A late close from the client that was given up would be left over here.
  expect(events).toEqual([]);

  expect(await request.closeGraphQLSubscription(first)).toEqual({ closed: true });
  await expect.poll(() => sockets.size).toBe(1);
  // Closing removes the session, so the id is of no use until the subscription is registered
  // again.
  expect(await request.connectGraphQLSubscription(first)).toEqual({ error: 'No configuration found' });
});

test('long numbers keep their digits in the variables and in the data', async () => {
  const { request, send, until } = await start();
  const server = createServer();
  const sockets = new WebSocketServer({ server, handleProtocols: () => 'graphql-transport-ws' });
  sockets.on('connection', (socket) =>
    socket.on('message', (bytes) => {
      // Only `type` and `id` are read from the parsed message. Parsing would round the number in
      // the variables, so the next line cuts them out as text and they are echoed unchanged.
      const { type, id } = JSON.parse(String(bytes));
      const variables = /"variables":({.*?})/.exec(String(bytes))?.[1];
      if (type === 'connection_init') socket.send('{"type":"connection_ack"}');
      else socket.send(`{"id":"${id}","type":"next","payload":{"data":${variables}}}`);
    }),
  );
  // This is 2^53 + 1, which a JavaScript number would turn into 9007199254740992.
  const variables = '{"id":9007199254740993}';
  const url = `http://127.0.0.1:${await listenLocally(server)}`;
  const reply = await send(`{"query":"subscription { a }","variables":${variables}}`, url);
  await request.connectGraphQLSubscription(reply.subscriptionId ?? '');
  // `json` is compared because `data` has been through the library's own parser. It is present
  // since the number has 16 digits, the length from which `lastData` answers.
  expect((await until('graphql-subscription-data')).at(-1)?.json).toBe(variables);
});

test('a subscription tells how it ended', async () => {
  const { send, subscribe, until, host, sockets } = await start();
  await subscribe('once', `ws://${host}`);
  // The last event is the awaited one, so the data stands just before it.
  expect((await until('graphql-subscription-complete')).at(-2)?.data).toEqual({ once: 1 });

  await subscribe('wrong');
  // A rejected operation gives two events, the error and then the close. Column 16 is where
  // `wrong` begins in `subscription { wrong }`.
  expect((await until('graphql-subscription-close')).at(-2)?.message).toBe(
    'GraphQL Error:\nCannot query field "wrong" on type "Subscription". at line 1, column 16',
  );
  await subscribe('once', 'http://127.0.0.1:9');
  expect((await until('graphql-subscription-close')).at(-2)?.message).toContain('ECONNREFUSED');

  await subscribe('tick');
  await until('graphql-subscription-data');
  for (const socket of sockets) socket.close(4403, 'Forbidden');
  // The list must match in length too: a close by the server is reported as a close alone, with no
  // error before it.
  expect(await until('graphql-subscription-close')).toMatchObject([{ code: 4403, reason: 'Forbidden' }]);
  expect((await send('{"query": ')).error).toContain('not valid JSON');
});
