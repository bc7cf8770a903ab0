/*
 * Talks to real page servers on free local ports, with sockets and plain requests whose headers
 * are set by hand. The socket and bytes tests share one server, which sends a ticket's owner as
 * the first message, so a test can tell whose page a socket was taken for. The folder test starts
 * and closes a server of its own.
 */
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { request } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { WebSocket } from 'ws';
import { PageServer } from './PageServer';
import { builtFolder } from './pageSources';

const server = new PageServer<string>(
  { serve: (_request, response) => void response.end('page') },
  (owner, socket) => socket.send(owner),
);
let port = 0;
beforeAll(async () => {
  port = await server.listen();
});
afterAll(() => server.close());

/**
 * Connections go to the local address directly, so this name reaches the server only in the
 * headers and needn't resolve.
 */
const WORKBENCH = { host: 'pelmor.localhost', origin: 'http://pelmor.localhost' };

/** Whose page the core takes the socket for, or null when it is refused. */
function openSocket(
  ticket: string,
  { host, origin }: { host: string; origin?: string },
): Promise<string | null> {
  // The ticket travels as the socket's subprotocol; an empty list sends no such header at all.
  const socket = new WebSocket(`ws://127.0.0.1:${port}/shell/bridge`, ticket || [], {
    headers: { host, ...(origin && { origin }) },
  });
  // A refused handshake arrives as an error and becomes null, so a refusal doesn't fail the test
  // by throwing.
  return new Promise((resolve) => {
    socket.on('message', (text) => {
      resolve(String(text));
      socket.close();
    });
    socket.on('error', () => resolve(null));
  });
}

test('a ticket opens one socket, for the page that it was made for', async () => {
  const ticket = server.issueTicket('first page');
  // A later ticket for another page shows that the owner is found by the ticket, not by who asked
  // last.
  server.issueTicket('second page');
  expect(await openSocket(ticket, WORKBENCH)).toBe('first page');
  expect(await openSocket(ticket, WORKBENCH)).toBeNull();
});

// Browsers send the word null as the origin of a page whose origin is opaque, such as a sandboxed
// frame.
test.each([
  ['a program without a ticket', { ...WORKBENCH, ticket: false }],
  ['a page of another origin', { ...WORKBENCH, origin: 'https://example.com' }],
  ['a page without an origin', { ...WORKBENCH, origin: 'null' }],
  ['a name that somebody points here', { host: 'example.com', origin: 'http://example.com' }],
])('%s is refused, and spends no ticket of ours', async (_who, { host, origin, ...rest }) => {
  const ticket = server.issueTicket('page');
  expect(await openSocket('ticket' in rest ? '' : ticket, { host, origin })).toBeNull();
  // Still good, because host and origin are checked before a ticket is looked up and deleted. The
  // case without a ticket never sent it.
  expect(await openSocket(ticket, WORKBENCH)).toBe('page');
});

test('the page is served with its theme, and nothing beside its folder', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'pelmor-pages-'));
  // Its path begins with that of dist, so a check that merely compares the beginnings of paths
  // would let it through.
  await mkdir(join(folder, 'dist-old'));
  await mkdir(join(folder, 'dist'));
  await writeFile(join(folder, 'dist-old/secret.txt'), 'secret');
  await writeFile(join(folder, 'dist/index.html'), '<head></head>page');
  const pages = new PageServer<string>(
    builtFolder(join(folder, 'dist'), () => '<style></style>'),
    () => {},
  );
  const pagePort = await pages.listen();
  const get = (path: string, host = WORKBENCH.host) =>
    new Promise<string>((resolve) => {
      request({ port: pagePort, path, headers: { host } }, (response) => {
        let text = '';
        response.on('data', (part) => {
          text += part;
        });
        response.on('end', () => resolve(text || String(response.statusCode)));
      }).end();
    });
  expect(await get('/?window=1')).toBe('<head><style></style></head>page');
  // With its slashes encoded, the path climbs out of the folder only once it is decoded.
  expect(await get('/..%2fdist-old%2fsecret.txt')).toBe('404');
  expect(await get('/', 'example.com')).toBe('403');
  pages.close();
  await rm(folder, { recursive: true });
});

test('offered bytes are served once, and not after their page is gone', async () => {
  const statusOf = (path: string) =>
    new Promise((resolve) => {
      // The body isn't needed; resume lets it drain so that the connection can finish.
      request({ port, host: '127.0.0.1', path, headers: WORKBENCH }, (answer) =>
        resolve(answer.resume().statusCode),
      ).end();
    });
  const bytes = new Uint8Array(3);
  const [kept, withdrawn] = [server.offered.offer('open', bytes), server.offered.offer('closed', bytes)];
  server.offered.withdraw('closed');
  // The awaits run in order: the first request uses the offer up, so the second for the same path
  // finds nothing.
  expect([await statusOf(kept), await statusOf(kept), await statusOf(withdrawn)]).toEqual([200, 404, 404]);
});
