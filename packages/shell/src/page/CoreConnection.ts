import type { CallScope } from '@pelmor/contract';
import { decodeAll, encode } from '../codec';
import { BRIDGE_PATH, type CoreMessage, type LargeMessage, type PageMessage } from '../wire';
import { pathForFile } from './droppedFiles';

type Listener = (...args: never[]) => void;
interface Waiting {
  resolve(result: unknown): void;
  reject(failure: Error): void;
}

declare global {
  var pelmorTicket: string | undefined;
}

/** Pushes that come before the page has put up its listeners wait for them this long. */
const BOOT_TIME = 5000;
/** The core hears this often how far the page is. */
const TOOK_BYTES = 64 * 1024;
const SILENT = 'The application does not answer.';

/** The shell gives the page its ticket through the browser itself; each opens one socket. */
async function takeTicket(): Promise<string> {
  if (!globalThis.pelmorTicket) {
    await new Promise((resolve) => addEventListener('pelmor-ticket', resolve, { once: true }));
  }
  const ticket = globalThis.pelmorTicket ?? '';
  globalThis.pelmorTicket = undefined;
  return ticket;
}

async function fetchMessages(address: string): Promise<CoreMessage[]> {
  const response = await fetch(address);
  if (!response.ok) throw new Error(SILENT);
  return decodeAll(new Uint8Array(await response.arrayBuffer())) as CoreMessage[];
}

function platformOf(name: string): 'darwin' | 'win32' | 'linux' {
  if (name.startsWith('Mac')) return 'darwin';
  return name.startsWith('Win') ? 'win32' : 'linux';
}

/** The page's line to the core. */
export class CoreConnection {
  readonly platform = platformOf(navigator.platform);
  private socket: WebSocket | null = null;
  private lastId = 0;
  private took = 0;
  /** While a large message is fetched: ends when the last one that has arrived is handed on. */
  private backlog?: Promise<void>;
  private readonly waiting = new Map<number, Waiting>();
  private readonly listeners = new Map<string, Set<Listener>>();
  private readonly early = new Map<string, unknown[][]>();
  /** Told and asked while the line was down. */
  private readonly unsent: PageMessage[] = [];
  private readonly bootEnds = performance.now() + BOOT_TIME;

  async open(): Promise<void> {
    const socket = new WebSocket(`ws://${location.host}${BRIDGE_PATH}`, await takeTicket());
    socket.binaryType = 'arraybuffer';
    await new Promise<void>((resolve, reject) => {
      socket.onopen = () => resolve();
      socket.onerror = () => reject(new Error(SILENT));
    });
    this.socket = socket;
    socket.onmessage = ({ data }) => this.receiveInOrder(socket, new Uint8Array(data));
    socket.onclose = () => this.lose();
    for (const channel of this.listeners.keys()) this.post(['listens', channel, true]);
    for (const message of this.unsent.splice(0)) this.post(message);
  }

  invoke = (channel: string, args: unknown[], scope?: CallScope): Promise<unknown> =>
    new Promise((resolve, reject) => {
      this.lastId += 1;
      this.waiting.set(this.lastId, { resolve, reject });
      this.post(['ask', this.lastId, channel, args, scope]);
    });

  send = (channel: string, args: unknown[], scope?: CallScope): void =>
    this.post(['tell', channel, args, scope]);

  on = (channel: string, listener: Listener): void => {
    const listeners = this.listeners.get(channel) ?? new Set();
    this.listeners.set(channel, listeners.add(listener));
    if (listeners.size === 1) this.post(['listens', channel, true]);
    const missed = this.early.get(channel) ?? [];
    this.early.delete(channel);
    for (const args of missed) queueMicrotask(() => listener(...(args as never[])));
  };

  off = (channel: string, listener: Listener): void => {
    const listeners = this.listeners.get(channel);
    if (listeners?.delete(listener) && listeners.size === 0) this.removeAll(channel);
  };

  removeAll = (channel: string): void => {
    if (this.listeners.delete(channel)) this.post(['listens', channel, false]);
  };

  pathForFile = pathForFile;

  private post(message: PageMessage): void {
    if (this.socket) this.socket.send(encode(message));
    else if (message[0] !== 'listens') this.unsent.push(message);
  }

  private receiveInOrder(socket: WebSocket, bytes: Uint8Array): void {
    const messages = decodeAll(bytes) as CoreMessage[] | [LargeMessage];
    const [first] = messages;
    const size = first?.[0] === 'large' ? first[2] : bytes.length;
    const arriving =
      first?.[0] === 'large'
        ? fetchMessages(first[1]).catch(() => {
            // Nobody knows whose answer is lost, so all that wait must fail.
            socket.close();
            return [];
          })
        : (messages as CoreMessage[]);
    if (!this.backlog && Array.isArray(arriving)) {
      this.receiveAll(arriving, size);
      return;
    }
    const backlog = Promise.all([arriving, this.backlog]).then(async ([arrived]) => {
      // Like a message of the socket: the code that awaited an earlier answer runs first.
      await scheduler.postTask(() => {});
      if (this.backlog === backlog) this.backlog = undefined;
      this.receiveAll(arrived, size);
    });
    this.backlog = backlog;
  }

  private receiveAll(messages: CoreMessage[], size: number): void {
    for (const message of messages) this.receive(message);
    this.took += size;
    if (this.took < TOOK_BYTES || !this.socket) return;
    this.post(['took', this.took]);
    this.took = 0;
  }

  private receive(message: CoreMessage): void {
    if (message[0] === 'push') {
      this.deliver(message[1], message[2]);
      return;
    }
    const waiting = this.waiting.get(message[1]);
    this.waiting.delete(message[1]);
    if (message[0] === 'answer') waiting?.resolve(message[2]);
    else {
      const { message: text, code } = message[2];
      waiting?.reject(Object.assign(new Error(text), code && { code }));
    }
  }

  /** Tells the page's listeners, as if the core had. */
  deliver(channel: string, args: unknown[]): void {
    const listeners = this.listeners.get(channel);
    if (!listeners && performance.now() < this.bootEnds) {
      this.early.set(channel, [...(this.early.get(channel) ?? []), args]);
    }
    for (const listener of [...(listeners ?? [])]) {
      try {
        listener(...(args as never[]));
      } catch (failure) {
        reportError(failure);
      }
    }
  }

  private lose(): void {
    this.socket = null;
    this.took = 0;
    // The core may have done what was asked, or still be doing it.
    const failure = Object.assign(new Error(SILENT), { code: 'UNANSWERED' });
    for (const { reject } of this.waiting.values()) reject(failure);
    this.waiting.clear();
    void this.open().catch(reportError);
  }
}
