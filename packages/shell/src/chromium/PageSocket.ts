import type { CallScope } from '@pelmor/contract';
import type { WebSocket } from 'ws';
import type { CoreMessage, LargeMessage, PageMessage } from '../wire';
import type { Codec } from './PageServer';

export interface PageRequests {
  answer(channel: string, args: unknown[], scope?: CallScope): Promise<unknown>;
  onMessage(channel: string, args: unknown[], scope?: CallScope): void;
}

type Asked = Extract<PageMessage, ['ask', ...unknown[]]>;

/** Pushes beyond the first few travel together, up to this time and size. */
const BURST = { from: 4, milliseconds: 4, mostBytes: 64 * 1024 };
/** The page takes in a message of the socket slowly and in one task, which lasts over 100 ms for 5 MB. */
const LARGE_BYTES = 256 * 1024;
/** The page takes this in within a second, and an answer to its user comes behind it. */
const MOST_UNREAD = 1024 * 1024;

/** The core's end of a page's socket, which a reload replaces. */
export class PageSocket {
  private socket: WebSocket | null = null;
  private codec: Codec | null = null;
  /** Pushes for a page that is still loading. */
  private waiting: CoreMessage[] = [];
  private recentPushes = 0;
  private burst: Uint8Array[] = [];
  private burstBytes = 0;
  private unread = 0;
  private readonly heard = new Set<string>();

  constructor(
    private readonly requests: PageRequests,
    private readonly offerBytes: (bytes: Uint8Array) => string,
    private readonly onLost: () => void,
  ) {}

  isConnected = (): boolean => this.socket !== null;
  isBehind = (): boolean => this.unread > MOST_UNREAD;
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
    const message: CoreMessage = ['push', channel, args];
    if (!this.socket || !this.codec) {
      this.waiting.push(message);
      return;
    }
    if (this.recentPushes++ === 0)
      setTimeout(() => {
        this.recentPushes = 0;
        this.sendBurst();
      }, BURST.milliseconds);
    if (this.recentPushes < BURST.from) {
      this.post(message);
      return;
    }
    // Each message of the socket is a task of the page, and thousands a second, as of a busy stream, would stall it.
    const bytes = this.codec.encode(message);
    this.burst.push(bytes);
    this.burstBytes += bytes.length;
    if (this.burstBytes > BURST.mostBytes) this.sendBurst();
  }

  private sendBurst(): void {
    const burst = this.burst.splice(0);
    this.burstBytes = 0;
    if (burst.length > 0) this.send(Buffer.concat(burst), this.socket);
  }

  end(): void {
    const socket = this.socket;
    this.socket = null;
    this.unread = 0;
    this.burst = [];
    this.heard.clear();
    socket?.terminate();
  }

  private receive(message: PageMessage): void {
    if (message[0] === 'listens') {
      const [, channel, listens] = message;
      if (listens) this.heard.add(channel);
      else this.heard.delete(channel);
    } else if (message[0] === 'took') this.unread = Math.max(0, this.unread - message[1]);
    else if (message[0] === 'tell') this.requests.onMessage(message[1], message[2], message[3]);
    else void this.answer(...message);
  }

  private async answer(...[, id, channel, args, scope]: Asked): Promise<void> {
    // An answer belongs to the document that asked, not to the one that a reload put in its place.
    const socket = this.socket;
    try {
      const result = await this.requests.answer(channel, args, scope);
      this.post(['answer', id, result], socket);
    } catch (failure) {
      const { message = String(failure), code } = failure as { message?: string; code?: unknown };
      this.post(['failure', id, { message, ...(typeof code === 'string' && { code }) }], socket);
    }
  }

  private post(message: CoreMessage, socket = this.socket): void {
    this.sendBurst();
    if (this.codec) this.send(this.codec.encode(message), socket);
  }

  private send(bytes: Uint8Array, socket: WebSocket | null): void {
    if (!this.codec || !socket || socket.readyState !== socket.OPEN) return;
    this.unread += bytes.length;
    if (bytes.length <= LARGE_BYTES) socket.send(bytes);
    else
      socket.send(this.codec.encode(['large', this.offerBytes(bytes), bytes.length] satisfies LargeMessage));
  }
}
