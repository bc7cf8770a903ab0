import { randomBytes } from 'node:crypto';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { Duplex } from 'node:stream';
import type { WebSocket, WebSocketServer } from 'ws';
import { BRIDGE_PATH, WORKBENCH_ORIGIN } from '../wire';
import { OfferedBytes } from './OfferedBytes';

const HOST = new URL(WORKBENCH_ORIGIN).host;

/** Where the page's files come from: a built folder, or the server that builds them while developing. */
export interface PageSource {
  serve(request: IncomingMessage, response: ServerResponse): void;
  upgrade?(request: IncomingMessage, socket: Duplex, head: Buffer): void;
}

export type Codec = typeof import('../codec');

/**
 * Serves the pages and their sockets on this machine alone. The bridge writes files and runs programs, so a
 * socket needs a ticket, which reaches only our own windows, through the pipe to the browser.
 */
export class PageServer<Owner> {
  private readonly http = createServer((request, response) => this.respond(request, response));
  private sockets: Promise<{ server: WebSocketServer; codec: Codec }> | null = null;
  private readonly tickets = new Map<string, Owner>();
  readonly offered = new OfferedBytes<Owner>();

  constructor(
    private readonly source: PageSource,
    private readonly connected: (owner: Owner, socket: WebSocket, codec: Codec) => void,
  ) {
    this.http.on('upgrade', (request, socket, head) => this.upgrade(request, socket, head));
  }

  async listen(): Promise<number> {
    await new Promise<void>((resolve, reject) => {
      this.http.once('error', reject).listen(0, '127.0.0.1', resolve);
    });
    // The browser is started first, and is busy with itself while these are read.
    setImmediate(() => void this.openSockets());
    return (this.http.address() as AddressInfo).port;
  }

  private openSockets(): Promise<{ server: WebSocketServer; codec: Codec }> {
    this.sockets ??= Promise.all([import('ws'), import('../codec')]).then(([{ WebSocketServer }, codec]) => ({
      server: new WebSocketServer({ noServer: true, maxPayload: 2 ** 30 }),
      codec,
    }));
    return this.sockets;
  }

  /** A ticket that opens one socket for its owner. */
  issueTicket(owner: Owner): string {
    const ticket = randomBytes(32).toString('hex');
    this.tickets.set(ticket, owner);
    return ticket;
  }

  revokeTickets(owner: Owner): void {
    for (const [ticket, holder] of this.tickets) if (holder === owner) this.tickets.delete(ticket);
  }

  close(): void {
    void this.sockets?.then(({ server }) => {
      for (const socket of server.clients) socket.terminate();
    });
    this.http.close();
    this.http.closeAllConnections();
  }

  private respond(request: IncomingMessage, response: ServerResponse): void {
    // Another name for this address would make our files readable to whoever owns that name.
    if (request.headers.host !== HOST) {
      response.writeHead(403).end();
      return;
    }
    response.setHeader('Cross-Origin-Resource-Policy', 'same-origin');
    response.setHeader('X-Frame-Options', 'DENY');
    response.setHeader('X-Content-Type-Options', 'nosniff');
    if (!this.offered.serve(request, response)) this.source.serve(request, response);
  }

  private upgrade(request: IncomingMessage, socket: Duplex, head: Buffer): void {
    const refuse = () => socket.end('HTTP/1.1 403 Forbidden\r\nConnection: close\r\n\r\n');
    const { host, origin } = request.headers;
    if (host !== HOST || origin !== WORKBENCH_ORIGIN) {
      refuse();
      return;
    }
    if (request.url !== BRIDGE_PATH) {
      if (this.source.upgrade) this.source.upgrade(request, socket, head);
      else refuse();
      return;
    }
    const ticket = request.headers['sec-websocket-protocol'] ?? '';
    const owner = this.tickets.get(ticket);
    this.tickets.delete(ticket);
    if (owner === undefined) {
      refuse();
      return;
    }
    void this.openSockets().then(({ server, codec }) =>
      server.handleUpgrade(request, socket, head, (opened) => this.connected(owner, opened, codec)),
    );
  }
}
