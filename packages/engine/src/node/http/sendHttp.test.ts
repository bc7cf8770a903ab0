/*
 * Runs `sendHttp` against real servers and proxies on this machine, over real sockets, so that
 * redirects, unpacking, TLS, proxies, shared connections and failures are seen as a caller sees
 * them. Servers that record requests show what arrived, while bare socket servers send answers, or
 * break off, in ways that an HTTP server would not. Connections and what is learnt about hosts
 * outlive a single request, so the order of the calls within a test matters wherever connections
 * are kept.
 */
import { createServer } from 'node:net';
import { brotliCompressSync, deflateRawSync, deflateSync, gzipSync } from 'node:zlib';
import { expect, test } from 'vitest';
import { forwardProxy } from '../testing/forwardProxy';
import { listenLocally } from '../testing/listenLocally';
import { headerValues, recordingServer } from '../testing/recordingServer';
import { selfSignedCertificate } from '../testing/selfSignedCertificate';
import { agentFor } from './agentFor';
import { buildDispatcher, type TransportSettings } from './buildDispatcher';
import type { Exchange } from './exchange';
import { sendHttp } from './sendHttp';

/**
 * `more` replaces the method and content, but its headers are merged over a `Host` made from the
 * address. The dispatcher is built anew for the address of every redirect.
 */
const send = (url: string, more: Partial<Exchange> = {}, settings: TransportSettings = {}) =>
  sendHttp(
    { method: 'GET', ...more, headers: { Host: new URL(url).host, ...more.headers }, url: new URL(url) },
    { followRedirects: true, dispatcherFor: (target) => buildDispatcher(settings, target).dispatcher },
  );

test('a redirect keeps credentials within one origin and drops them on the way to another', async () => {
  const other = await recordingServer();
  const first = await recordingServer(({ target }, response) => {
    // Two steps: `/start` leads to `/same` on the same origin, and only `/same` leads to the other
    // server. So `first.requests[1]` is the request after a redirect within the origin.
    const location = { '/start': '/same', '/same': `http://${other.host}/other` }[target];
    response.writeHead(307, { location }).end();
  });
  // The names are spelled differently on purpose: `cookie` in lower case must be recognized as
  // well as `Authorization`.
  const headers = { Authorization: 'a', cookie: 'b', 'X-Api-Key': 'c', Host: first.host, 'X-Plain': 'd' };
  const content = Buffer.from('text');
  const result = await send(`http://${first.host}/start`, { method: 'POST', headers, content });
  expect(result.status).toBe(200);
  expect(first.requests[1]?.headers).toEqual(expect.arrayContaining(Object.entries(headers)));
  expect(other.requests[0]?.body).toEqual(content);
  const arrived = other.requests[0]?.headers.map(([name]) => name);
  // `Host` survives by name only; its value has to be the new server's, which the next check
  // shows.
  expect(Object.keys(headers).filter((name) => arrived?.includes(name))).toEqual(['Host', 'X-Plain']);
  expect(other.requests[0]?.headers).toContainEqual(['Host', other.host]);
});

// The columns are the status, the method sent and the method of the request that follows. A 303
// turns all but HEAD into GET, a 301 or 302 only POST, and a 308 nothing.
test.each([
  [301, 'POST', 'GET'],
  [302, 'PUT', 'PUT'],
  [303, 'PUT', 'GET'],
  [303, 'HEAD', 'HEAD'],
  [308, 'POST', 'POST'],
])('%i turns %s into %s', async (status, method, expected) => {
  const server = await recordingServer(({ target }, response) => {
    response.writeHead(target === '/' ? status : 200, { location: '/next' }).end();
  });
  const content = method === 'HEAD' ? undefined : Buffer.from('text');
  await send(`http://${server.host}/`, { method, content, headers: { 'Content-Type': 'text/plain' } });
  const [, second] = server.requests;
  expect([second?.method, second?.body.toString()]).toEqual([
    expected,
    expected === method && content ? 'text' : '',
  ]);
  // Headers that describe the content go when the content is dropped. HEAD had none to drop, so
  // its `Content-Type` stays.
  expect(second && headerValues(second, 'Content-Type')).toHaveLength(
    expected === method || !content ? 1 : 0,
  );
});

test('endless redirects end', async () => {
  const server = await recordingServer((_request, response) => {
    response.writeHead(302, { location: '/' }).end();
  });
  // The first request and twenty redirected ones are sent; the redirect in the twenty-first answer
  // is the one that throws.
  await expect(send(`http://${server.host}/`)).rejects.toThrow('more than 20 times');
});

// `deflate` appears three times because servers mean different things by it: with the zlib
// wrapping, without it, and with stray bytes after the end.
test.each([
  ['gzip', gzipSync],
  ['deflate', deflateSync],
  ['deflate', deflateRawSync],
  ['deflate', (text: string) => Buffer.concat([deflateSync(text), Buffer.from('more')])],
  ['br', brotliCompressSync],
  ['zstd', () => Buffer.from('KLUv/QRYUQAAcGxhaW4gdGV4dMjrS1c=', 'base64')],
])('a body packed with %s is unpacked', async (encoding, pack) => {
  const server = await recordingServer((_request, response) => {
    response.writeHead(200, { 'content-encoding': encoding }).end(pack('plain text'));
  });
  const { body, headers } = await send(`http://${server.host}/`);
  expect(Buffer.from(body ?? []).toString()).toBe('plain text');
  // The headers are reported as they arrived, so this one still names a packing that the returned
  // body no longer has.
  expect(headers).toContainEqual(['content-encoding', encoding]);
});

test('a body that says it is packed more than five times is shown as it came', async () => {
  const server = await recordingServer((_request, response) => {
    // The body isn't packed at all, so an attempt to unpack even one of the six layers would fail
    // instead of returning the text.
    response.writeHead(200, { 'content-encoding': Array(6).fill('gzip').join() }).end('plain text');
  });
  expect(Buffer.from((await send(`http://${server.host}/`)).body ?? []).toString()).toBe('plain text');
});

test('an empty body is no broken one, whatever it says it is packed with', async () => {
  const server = await recordingServer(({ target }, response) => {
    // The path names the encoding, so one server serves all four.
    response.writeHead(200, { 'content-encoding': target.slice(1) }).end();
  });
  for (const encoding of ['gzip', 'deflate', 'br', 'zstd'])
    expect((await send(`http://${server.host}/${encoding}`)).body).toHaveLength(0);
});

test('a zstd body whose window is larger than HTTP allows is given up at once', async () => {
  const server = await recordingServer((_request, response) => {
    const hugeWindow = [0x28, 0xb5, 0x2f, 0xfd, 0, 20 << 3, 10, 0, 0, 65, 11, 0, 0, 66, 0, 0, 0, 0];
    response.writeHead(200, { 'content-encoding': 'zstd' }).end(Buffer.from(hugeWindow));
  });
  await expect(send(`http://${server.host}/`)).rejects.toThrow("isn't packed as its Content-Encoding");
});

test.each(['gzip', 'zstd'])('a body that is not packed as it says is told: %s', async (encoding) => {
  const server = await recordingServer((_request, response) => {
    response.writeHead(200, { 'content-encoding': encoding }).end('plain text');
  });
  await expect(send(`http://${server.host}/`)).rejects.toThrow("isn't packed as its Content-Encoding");
});

test('a certificate that nobody vouches for stops the request, unless the settings allow it', async () => {
  const server = await recordingServer(undefined, await selfSignedCertificate());
  await expect(send(`https://${server.host}/`)).rejects.toMatchObject({
    code: 'DEPTH_ZERO_SELF_SIGNED_CERT',
  });
  // The certificate is refused during the handshake, before any HTTP is sent, so the server must
  // not have seen a request.
  expect(server.requests).toEqual([]);
  const settings = { requests: { disable_tls_verification: true } };
  const { tlsInfo } = await send(`https://${server.host}/`, {}, settings);
  // Allowing the certificate doesn't vouch for it: the request succeeds, but `isSecure` stays
  // false.
  expect(tlsInfo).toEqual({
    protocol: 'TLS 1.3',
    cipher: expect.stringMatching(/^TLS_AES_/),
    isSecure: false,
  });
});

test('a proxy gets its credentials, and the server and the environment never do', async () => {
  const proxy = await forwardProxy();
  const plain = await recordingServer();
  const secure = await recordingServer(undefined, await selfSignedCertificate());
  const entry = { id: 'p', name: 'Office', host: '127.0.0.1', port: proxy.port };
  const settings: TransportSettings = {
    requests: { disable_tls_verification: true },
    proxy: {
      enabled: true,
      activeProxyId: 'p',
      proxies: [{ ...entry, auth: true, username: 'a b', password: 'p:@/' }],
    },
  };
  // In Basic credentials the user name ends at the first colon, so the password may contain more
  // of them.
  const credentials = `Basic ${Buffer.from('a b:p:@/').toString('base64')}`;
  expect((await send(`http://${plain.host}/a%2Fb`, {}, settings)).status).toBe(200);
  expect((await send(`https://${secure.host}/`, {}, settings)).status).toBe(200);
  // A plain request reaches the proxy with its whole address, in which `%2F` must stay as it is.
  // For HTTPS the proxy sees only the host that the tunnel leads to.
  expect(proxy.seen).toEqual([
    [`http://${plain.host}/a%2Fb`, credentials],
    [`CONNECT ${secure.host}`, credentials],
  ]);
  expect(secure.requests[0] && headerValues(secure.requests[0], 'Proxy-Authorization')).toEqual([]);
  // A proxy address put into the environment would contain this port.
  expect(JSON.stringify(process.env)).not.toContain(String(proxy.port));
});

const through = (port: number): TransportSettings => ({
  proxy: {
    enabled: true,
    activeProxyId: 'p',
    proxies: [{ id: 'p', name: 'Office', host: '127.0.0.1', port, auth: false }],
  },
});

test.each([
  ['IP:127.0.0.1', { tlsInfo: { isSecure: true } }],
  ['DNS:localhost', { code: 'ERR_TLS_CERT_ALTNAME_INVALID' }],
])('through a proxy, a certificate for %s is checked against the address', async (name, outcome) => {
  const certificate = await selfSignedCertificate(name);
  const url = `https://${(await recordingServer(undefined, certificate)).host}/`;
  const settings = through((await forwardProxy()).port);
  // `send` builds a dispatcher of its own, so the certificate added below counts only if
  // `agentFor` hands out this same agent again.
  const agent = await agentFor(true, buildDispatcher(settings, url).dispatcher);
  Object.assign(agent, { options: { ca: certificate.cert } });
  // The failure is turned into a value, so that one comparison serves both the result and the
  // error.
  expect(await send(url, {}, settings).catch((error) => error)).toMatchObject(outcome);
});

test("a proxy's refusal of a tunnel is a failure, and that of a plain request a response", async () => {
  const refusal = 'HTTP/1.1 407 Who Are You\r\nConnection: close\r\nContent-Length: 2\r\n\r\nno';
  // This stands in for the proxy and gives the same refusal to whatever is asked first on a
  // connection.
  const port = await listenLocally(createServer((socket) => socket.once('data', () => socket.end(refusal))));
  await expect(send('https://a.test/', {}, through(port))).rejects.toMatchObject({
    name: 'RequestFailure',
    message: `The request to a.test through the proxy 127.0.0.1:${port} failed: the proxy refused the tunnel with 407 Who Are You`,
  });
  // Without a tunnel the proxy answers in the server's place, so its 407 is handed on like any
  // other status.
  expect((await send('http://a.test/', {}, through(port))).status).toBe(407);
});

test('a connection that the server gave up is replaced, unless the request might then arrive twice', async () => {
  const used = new Set<unknown>();
  let isShared = false;
  const server = await recordingServer(({ target }, response) => {
    // True when this connection has carried an earlier request, which makes it one that the client
    // kept.
    isShared = used.has(response.socket);
    if (target === '/again' && isShared) response.destroy();
    used.add(response.socket);
    response.end();
  });
  const headers = { Connection: 'keep-alive' };
  await send(`http://${server.host}/`, { headers });
  expect((await send(`http://${server.host}/again`, { headers })).status).toBe(200);
  // One for `/`, one for `/again` that was lost on the kept connection, and its repetition on a
  // new one.
  expect(server.requests).toHaveLength(3);
  // Once the server has kept a connection for a while, such requests share it, too.
  const post = () =>
    send(`http://${server.host}/again`, { method: 'POST', headers }).then(
      () => 'answered',
      () => 'failed',
    );
  // A POST isn't repeated, so its failure proves that it went over a kept connection. Polling is
  // needed because `watchConnection` notes a host after 50 ms at the earliest.
  await expect.poll(post, { interval: 10, timeout: 5000 }).toBe('failed');
});

test('a connection that may be closed already gets no request that must not arrive twice', async () => {
  // Whatever it promises.
  for (const promise of ['', 'Connection: keep-alive\r\n']) {
    const server = createServer((socket) => {
      socket.once('data', () => {
        socket.write(`HTTP/1.1 200 OK\r\n${promise}Content-Length: 2\r\n\r\nok`);
        // A second request on the same connection is lost, so every POST below succeeds only if it
        // gets a connection of its own.
        socket.once('data', () => socket.destroy());
      });
    });
    const url = `http://127.0.0.1:${await listenLocally(server)}/`;
    for (const connection of ['close', 'close', 'keep-alive', 'keep-alive'])
      expect((await send(url, { method: 'POST', headers: { Connection: connection } })).status).toBe(200);
  }
});

test('requests that must not arrive twice share connections only while these are surely open', async () => {
  const connections = new Set<unknown>();
  let sent = 0;
  const server = await recordingServer((_, response) => {
    const { socket } = response;
    // Each connection lives for 150 ms after its first answer, however much it is used in the
    // meantime.
    if (!connections.has(socket)) response.once('finish', () => setTimeout(() => socket?.destroy(), 150));
    connections.add(socket);
    response.end();
  });
  const end = performance.now() + 600;
  // No failure is caught here, so a single POST lost on a closing connection fails the test.
  for (; performance.now() < end; sent++)
    await send(`http://${server.host}/`, { method: 'POST', headers: { Connection: 'keep-alive' } });
  // Sharing must also pay off: of 100 requests, for instance, fewer than 50 may have opened a
  // connection.
  expect(connections.size).toBeLessThan(sent / 2);
});

test.each([
  ['line feeds alone', 'HTTP/1.1 200 OK\nContent-Length: 2\n\nok'],
  [
    'two ways to end',
    'HTTP/1.1 200 OK\r\nContent-Length: 9\r\nTransfer-Encoding: chunked\r\n\r\n2\r\nok\r\n0\r\n\r\n',
  ],
  ['thousands of headers', `HTTP/1.1 200 OK\r\n${'A: b\r\n'.repeat(3000)}Content-Length: 2\r\n\r\nok`],
])('an answer with %s is read whole', async (_, answer) => {
  const server = createServer((socket) => socket.end(answer));
  const { body, headers } = await send(`http://127.0.0.1:${await listenLocally(server)}/`);
  expect(Buffer.from(body ?? []).toString()).toBe('ok');
  // Each header line contains one `: `, so the pieces less one are the headers: 3001 in the last
  // case, none of which may be missing.
  expect(headers).toHaveLength(answer.split(': ').length - 1);
});

test('silence ends a request before and inside the answer, and a broken answer is never a success', async () => {
  const settings = { requests: { timeout: 0.3 } };
  // Each connection takes the next answer: silence, silence after 4 of 9 bytes, an end after 3 of
  // 9, and a reset. The last has no length, so only the reset tells that it isn't complete.
  const answers = [
    '',
    'HTTP/1.1 200 OK\r\nContent-Length: 9\r\n\r\nhalf',
    'HTTP/1.1 200 OK\r\nContent-Length: 9\r\n\r\nend',
    'HTTP/1.1 200 OK\r\n\r\nreset',
  ];
  const server = createServer((socket) => {
    const answer = answers.shift() ?? '';
    // The client breaks connections off here, and an `error` event that nobody listens to would
    // end the test process.
    socket.on('error', () => {});
    socket.write(answer);
    if (answer.endsWith('end')) socket.end();
    // The pause lets the text arrive first, so that the reset hits a body that has begun.
    if (answer.endsWith('reset')) setTimeout(() => socket.resetAndDestroy(), 20);
  });
  const url = `http://127.0.0.1:${await listenLocally(server)}/`;
  for (const reason of [
    /no answer within 0.3 seconds/,
    /no answer within 0.3 seconds/,
    /the connection ended|ECONNRESET/,
    /ECONNRESET/,
  ])
    await expect(send(url, {}, settings)).rejects.toThrow(reason);

  // The answers are used up by now, so the same server is a proxy that stays silent when asked for
  // a tunnel. The time limit must cover that wait, too.
  const throughProxy = { ...settings, ...through(Number(new URL(url).port)) };
  await expect(send('https://a.test/', {}, throughProxy)).rejects.toThrow(/no answer within 0.3 seconds/);
});

test('a server that speaks HTTP/2 alone is told from a broken one', async () => {
  // `isHttp2` looks for just this: a first byte of 0, and `4,0,0,0,0,0` from the fourth byte to
  // the ninth.
  const server = createServer((socket) => socket.end(Buffer.from([0, 0, 0, 4, 0, 0, 0, 0, 0])));
  const url = `http://127.0.0.1:${await listenLocally(server)}/`;
  await expect(send(url)).rejects.toThrow('answered in HTTP/2');
});

test('names below localhost lead to this machine', async () => {
  const server = await recordingServer();
  // Only the name changes, the port stays; the server must still be told the name and not the
  // address it led to.
  const host = server.host.replace('127.0.0.1', 'shop.localhost');
  expect((await send(`http://${host}/`)).status).toBe(200);
  expect(server.requests[0]?.headers).toContainEqual(['Host', host]);
});

test('a host name that leads nowhere on all its addresses still has a reason', async () => {
  // Where `localhost` has both an IPv4 and an IPv6 address, Node fails with an `AggregateError`
  // without a text, and `reasonOf` joins the reasons inside it. The test needs port 9 to be
  // closed.
  await expect(send('http://localhost:9/')).rejects.toThrow(
    /^The request to localhost:9 failed: .*ECONNREFUSED/,
  );
});
