import type { WebSocket } from 'ws';
import type { CoreMessage, PageMessage } from '../wire';
import type { Codec } from './PageServer';

export interface PageRequests {
  answer(channel: string, args: unknown[]): Promise<unknown>;
  hear(channel: string, args: unknown[]): void;
}

/** The core's end of a page's socket, which a reload replaces. */
export class PageSocket {
  private socket: WebSocket | null = null;
  private codec: Codec | null = null;
  /** Pushes for a page that is still loading. */
  private waiting: CoreMessage[] = [];
  private readonly heard = new Set<string>();

  constructor(
    private readonly requests: PageRequests,
    private readonly onLost: () => void,
  ) {}

  isConnected = (): boolean => this.socket !== null;
  listensTo = (channel: string): boolean => this.heard.has(channel);

  connect(socket: WebSocket, codec: Codec): void {
    this.end();
    this.socket = socket;
    this.codec = codec;
    // Asynchronous: a listener that throws here would keep the socket from reading on.
    socket.on('message', async (data) => this.receive(codec.decode(data as Buffer) as PageMessage));
    socket.on('error', () => socket.terminate());
    socket.on('close', () => {
      if (this.socket !== socket) return;
      this.socket = null;
      this.onLost();
    });
    for (const message of this.waiting.splice(0)) this.post(message);
  }

  push(channel: string, args: unknown[]): void {
    if (this.socket) this.post(['push', channel, args]);
    else this.waiting.push(['push', channel, args]);
  }

  end(): void {
    const socket = this.socket;
    this.socket = null;
    this.heard.clear();
    socket?.terminate();
  }

  private receive(message: PageMessage): void {
    if (message[0] === 'listens') {
      const [, channel, listens] = message;
      if (listens) this.heard.add(channel);
      else this.heard.delete(channel);
    } else if (message[0] === 'tell') this.requests.hear(message[1], message[2]);
    else void this.answer(message[1], message[2], message[3]);
  }

  private async answer(id: number, channel: string, args: unknown[]): Promise<void> {
    // An answer belongs to the document that asked, not to the one that a reload put in its place.
    const socket = this.socket;
    try {
      const result = await this.requests.answer(channel, args);
      this.post(['answer', id, result], socket);
    } catch (failure) {
      const { message = String(failure), code } = failure as { message?: string; code?: unknown };
      this.post(['failure', id, { message, ...(typeof code === 'string' && { code }) }], socket);
    }
  }

  private post(message: CoreMessage, socket = this.socket): void {
    if (this.codec && socket && socket.readyState === socket.OPEN) socket.send(this.codec.encode(message));
  }
}
