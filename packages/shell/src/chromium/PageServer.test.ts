import { afterAll, beforeAll, expect, test } from 'vitest';
import { WebSocket } from 'ws';
import { PageServer } from './PageServer';

const server = new PageServer<string>(
  { serve: (_request, response) => void response.end('page') },
  (owner, socket) => socket.send(owner),
);
let port = 0;
beforeAll(async () => {
  port = await server.listen();
});
afterAll(() => server.close());

const WORKBENCH = { host: 'pelmor.localhost', origin: 'http://pelmor.localhost' };

/** Whose page the core takes the socket for, or null when it is refused. */
function openSocket(
  ticket: string,
  { host, origin }: { host: string; origin?: string },
): Promise<string | null> {
  const socket = new WebSocket(`ws://127.0.0.1:${port}/shell/bridge`, ticket || [], {
    headers: { host, ...(origin && { origin }) },
  });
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
  server.issueTicket('second page');
  expect(await openSocket(ticket, WORKBENCH)).toBe('first page');
  expect(await openSocket(ticket, WORKBENCH)).toBeNull();
});

test.each([
  ['a program without a ticket', { ...WORKBENCH, ticket: false }],
  ['a page of another origin', { ...WORKBENCH, origin: 'https://example.com' }],
  ['a page without an origin', { ...WORKBENCH, origin: 'null' }],
  ['a name that somebody points here', { host: 'example.com', origin: 'http://example.com' }],
])('%s is refused, and spends no ticket of ours', async (_who, { host, origin, ...rest }) => {
  const ticket = server.issueTicket('page');
  expect(await openSocket('ticket' in rest ? '' : ticket, { host, origin })).toBeNull();
  expect(await openSocket(ticket, WORKBENCH)).toBe('page');
});
