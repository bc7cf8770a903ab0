/*
 * Tests WebSocket sessions from the page's side against real local servers: requests go through
 * the bridge, and the events that return are compared with what the server saw. The helper starts
 * a core and an echo server and connects one session, but leaves waiting for the opening to each
 * test. Several tests replace timers, to step through minutes of idle time or to hold the
 * suppression of repeats in place.
 */
import { createServer } from 'node:https';
import { forwardProxy } from '@pelmor/engine/node/testing/forwardProxy';
import { selfSignedCertificate } from '@pelmor/engine/node/testing/selfSignedCertificate';
import { echoSocketServer } from '@pelmor/engine/node/testing/streamServers';
import { expect, onTestFinished, test, vi } from 'vitest';
import { startSessionCore } from '../../testing/startSessionCore';

async function connected(path = '') {
  const [started, server] = await Promise.all([startSessionCore(), echoSocketServer()]);
  const { request, metadata } = started;
  // The first header has a variable in it, to show that the server gets the resolved value. The
  // second offers two subprotocols, of which the server picks "chat".
  const headers = [
    { key: 'Authorization', value: 'Bearer {{token}}' },
    { key: 'Sec-WebSocket-Protocol', value: 'chat, other' },
  ];
  const reply = await request.sendSecure({ url: `ws://${server.host}${path}`, headers, metadata });
  const wsId = reply.wsId ?? '';
  await request.connectWss(wsId);
  return { ...started, ...server, wsId };
}

test('messages go both ways, and none passes a pause or a close', async () => {
  const { request, until, clients, wsId, events } = await connected();
  await until('ws-open');
  expect(clients[0]?.request.headers.authorization).toBe('Bearer secret');
  expect(clients[0]?.socket.protocol).toBe('chat');
  // Text must come back as text and bytes as bytes, so both kinds are sent.
  for (const data of ['hé', new Uint8Array([0, 255])]) {
    expect(await request.sendMessage(wsId, data)).toBe(true);
    expect(await until('ws-message')).toEqual([{ event: 'ws-message', wsId, data }]);
  }

  request.pauseWss({ wsId });
  await until('ws-pause');
  expect(await request.sendMessage(wsId, 'paused')).toBe(false);
  clients[0]?.socket.send('dropped');
  // Frames keep their order, so a pong proves that the message before the ping has reached the
  // client while it was still paused. Without this wait, "dropped" could arrive after the resume.
  await new Promise((resolve) => clients[0]?.socket.once('pong', resolve).ping());
  request.resumeWss(wsId);
  expect(await until('ws-open')).toHaveLength(1);

  request.closeWss({ wsId });
  expect(await until('ws-close')).toMatchObject([{ code: 4000, reason: 'Closed by user' }]);
  expect(await request.sendMessage(wsId, 'closed')).toBe(false);
  await until('ws-error');
  // The two echoed messages and nothing else: "paused" and "closed" never reached the server.
  expect(clients[0]?.received).toHaveLength(2);
  await expect.poll(() => clients[0]?.closeCode).toBe(4000);

  // Connecting to a closed session opens nothing but replays its history, in which the message
  // that came during the pause must be missing.
  expect(await request.connectWss(wsId)).toMatchObject({ ok: false, wasClosed: true });
  expect((await until('ws-message')).map(({ event }) => event)).toEqual([
    'ws-open',
    'ws-message-sent',
    'ws-message',
  ]);
  expect(events.some(({ data }) => data === 'dropped')).toBe(false);
  // Clearing removes the session itself, so the next connect no longer finds a configuration.
  expect((await request.clearClosedWss(wsId)).ok).toBe(true);
  expect((await request.connectWss(wsId))?.error).toBe(`No WebSocket configuration found for wsId: ${wsId}`);
});

test('a server that sends faster than the window reads is held back meanwhile', async () => {
  const { core, until, clients, events } = await connected();
  await until('ws-open');
  // Stands in for a window that reads too slowly, until the mock is told otherwise.
  const isBehind = vi.fn(() => true);
  Object.assign(core.window.page, { isBehind });
  // 200 messages of 100,000 characters make 20 million, enough to show whether the source is
  // really held back.
  for (let count = 0; count < 200; count++) clients[0]?.socket.send('x'.repeat(100_000));
  // More than ten questions show that the check goes on repeating while the window is behind.
  await expect.poll(() => isBehind.mock.calls.length).toBeGreaterThan(10);
  expect(events.length).toBeLessThan(200);
  isBehind.mockReturnValue(false);
  // Holding back must lose nothing: once the window has caught up, the count reaches exactly 200.
  await expect.poll(() => events.length, { timeout: 10_000 }).toBe(200);
});

test('a refused handshake names its status, once', async () => {
  const { until } = await connected('/refused');
  // One error with the HTTP status, then one close with 1006, the code for a connection that ended
  // without a close frame.
  expect(await until('ws-close')).toMatchObject([
    { message: expect.stringContaining('401 Unauthorized') },
    { code: 1006, wasClean: false },
  ]);
});

test('a session that has connected again keeps its history, until the sweeper closes it', async () => {
  // Time still advances by itself, so the polls and sockets go on working, while long idle spans
  // can be skipped. Date is replaced too, to keep clock readings in step with the timers.
  vi.useFakeTimers({
    shouldAdvanceTime: true,
    toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'Date'],
  });
  onTestFinished(() => void vi.useRealTimers());
  const { request, until, clients, wsId, events } = await connected();
  await until('ws-open');
  clients[0]?.socket.close(1000, 'Bye');
  expect(await until('ws-error')).toMatchObject([{ code: 1000, reason: 'Bye' }, { code: 'CLEANUP_WARNING' }]);

  // 200 seconds after the server's close the session can still be connected again, which the
  // second client proves.
  vi.advanceTimersByTime(200_000);
  await request.connectWss(wsId);
  await expect.poll(() => clients.length).toBe(2);
  // Ten more than the history keeps: of 60 messages the last 50 remain, so the replay starts at 60
  // - 50 + 1 = 11.
  for (let count = 1; count <= 60; count++) clients[1]?.socket.send(String(count));
  await expect.poll(() => events.at(-1)?.data).toBe('60');
  events.length = 0;
  vi.advanceTimersByTime(200_000);
  // The socket is still open, so this connect makes no new one and replays the history to the
  // page.
  await request.connectWss(wsId);
  const replayed = await until('ws-already-open');
  expect([replayed[0], replayed.at(-1)]).toMatchObject([
    { data: '11', isReplayed: true },
    { storedMessagesCount: 50 },
  ]);

  // 200 and 170 seconds make 370 since the last message. The connect in between didn't keep the
  // session alive.
  vi.advanceTimersByTime(170_000);
  expect(await until('ws-close')).toMatchObject([{ code: 4002, reason: 'Closed due to inactivity' }]);
  await expect.poll(() => clients[1]?.closeCode).toBe(4002);
});

test('a session ends with its page', async () => {
  const { core, until, clients } = await connected();
  await until('ws-open');
  core.window.page.reload();
  // Reloading the page is enough to close the socket, with 1001, the code for an endpoint that is
  // going away.
  await expect.poll(() => clients[0]?.closeCode).toBe(1001);
});

test('a repeat is suppressed only for the same section, and never on the raw channel', async () => {
  const { core, request } = await startSessionCore();
  const { scope } = await request.readVariables();
  // With setTimeout frozen, the time in which repeats are suppressed can't run out between the
  // sends.
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const send = async (section: string) => {
    const reply = await request.sendSecure({ url: 'ws://127.0.0.1:9' }, undefined, {
      id: 'run',
      scope,
      section,
    });
    return reply.statusText ?? reply.protocol;
  };
  // The second send has the same address but another section, so it passes; the third repeats the
  // first in both.
  expect([await send('a'), await send('b'), await send('a')]).toEqual(['wss', 'wss', 'duplicate-suppressed']);
  // The same address once more, this time over the raw channel, which answers normally.
  expect(await core.bridge.sendRequest('ws://127.0.0.1:9', { protocols: 'chat' })).toMatchObject({
    ok: true,
    requestMeta: { protocols: ['chat'] },
  });
  // After 150 ms the suppression is over and section "a" can send again.
  vi.advanceTimersByTime(150);
  expect(await send('a')).toBe('wss');
});

test('the proxy and the choice about certificates hold', async () => {
  const { core, request, until } = await startSessionCore();
  const [secure, plain, proxy] = await Promise.all([
    echoSocketServer(createServer(await selfSignedCertificate())),
    echoSocketServer(),
    forwardProxy(),
  ]);
  // Registers and connects in one go; each call makes a new session, which picks up the settings
  // of that moment.
  const open = async (url: string) => request.connectWss((await request.sendSecure({ url })).wsId ?? '');
  await open(`wss://${secure.host}/strict`);
  // With the default settings a self-signed certificate is refused, and the close event says why.
  expect((await until('ws-close'))[0]?.message).toMatch(/self.signed/);

  await core.bridge.userSettings.set({
    requests: { disable_tls_verification: true },
    proxy: {
      enabled: true,
      activeProxyId: 'p',
      proxies: [{ id: 'p', name: 'Office', host: '127.0.0.1', port: proxy.port, auth: false }],
    },
  });
  for (const url of [`wss://${secure.host}`, `ws://${plain.host}`]) {
    await open(url);
    expect((await until('ws-open')).at(-1)).toMatchObject({ proxy: { name: 'Office' } });
  }
  // Both the secure and the plain socket are tunnelled with CONNECT. The strict attempt isn't
  // among them, as it came before the proxy was switched on.
  expect(proxy.seen.map(([target]) => target)).toEqual([`CONNECT ${secure.host}`, `CONNECT ${plain.host}`]);
});
