/*
 * Sends commands to the browser and delivers its answers and events, as JSON messages that each
 * end in a zero byte. A command gets a number, and the two ends of its promise wait in a map under
 * that number. Incoming bytes are cut at the zeros and parsed: a message with a number settles its
 * promise, one without goes to the listener for its session and event. Once a pipe fails or the
 * input closes, whatever still waits is rejected, and so is each later command. The session class
 * adds one page's ids to these calls.
 */
import type { Readable, Writable } from 'node:stream';
import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping';

type Commands = ProtocolMapping.Commands;
type Events = ProtocolMapping.Events;
type Parameters<Name extends keyof Commands> = Commands[Name]['paramsType'];
type Listener = (payload: never) => void;

interface Waiting {
  resolve(result: unknown): void;
  reject(failure: Error): void;
}

interface Message {
  id?: number;
  method?: string;
  params?: unknown;
  result?: unknown;
  error?: { message: string };
  sessionId?: string;
}

/** The browser's developer protocol over two pipes, which no other program can reach. */
export class DevtoolsPipe {
  private lastId = 0;
  private readonly waiting = new Map<number, Waiting>();
  /** By session, then by event: one listener each. */
  private readonly listeners = new Map<string, Map<string, Listener>>();
  /**
   * Pieces of a message whose closing zero byte has not come yet.
   */
  private rest: Buffer[] = [];
  private closed = false;

  constructor(
    private readonly output: Writable,
    input: Readable,
  ) {
    input.on('data', (chunk: Buffer) => this.receive(chunk));
    input.on('close', () => this.close());
    input.on('error', () => this.close());
    output.on('error', () => this.close());
  }

  send<Name extends keyof Commands>(
    method: Name,
    params?: Parameters<Name>[0],
    sessionId?: string,
  ): Promise<Commands[Name]['returnType']> {
    if (this.closed) return Promise.reject(new Error('The browser has ended.'));
    this.lastId += 1;
    const id = this.lastId;
    // JSON escapes a zero character inside a string, so a zero byte can only be the end of a
    // message. An undefined sessionId is left out of the JSON.
    this.output.write(`${JSON.stringify({ id, method, params: params ?? {}, sessionId })}\0`);
    // The promise is registered in the same turn as the write, so no answer can be read before its
    // entry exists.
    return new Promise((resolve, reject) => this.waiting.set(id, { resolve, reject }));
  }

  on<Name extends keyof Events>(
    method: Name,
    listener: (payload: Events[Name][0]) => void,
    sessionId = '',
  ): void {
    // Events without a session are kept under the empty string, where dispatch looks for them too.
    // A second listener for the same session and event replaces the first.
    const bySession = this.listeners.get(sessionId) ?? new Map<string, Listener>();
    this.listeners.set(sessionId, bySession.set(method, listener));
  }

  forget(sessionId: string): void {
    this.listeners.delete(sessionId);
  }

  private receive(chunk: Buffer): void {
    let start = 0;
    // One chunk may hold several messages or a part of one: for {"id":1}, a zero and {"i, the zero
    // is at 8, bytes 0 to 7 are dispatched, start becomes 9, and {"i waits in rest.
    for (let end = chunk.indexOf(0); end >= 0; end = chunk.indexOf(0, start)) {
      this.rest.push(chunk.subarray(start, end));
      // Decoded only once joined, since a chunk can end in the middle of a character of several
      // bytes.
      const text = Buffer.concat(this.rest).toString();
      this.rest = [];
      start = end + 1;
      void this.dispatch(JSON.parse(text));
    }
    if (start < chunk.length) this.rest.push(chunk.subarray(start));
  }

  /** Asynchronous: a listener that throws would lose the messages behind this one. */
  private async dispatch(message: Message): Promise<void> {
    if (message.id !== undefined) {
      const waiting = this.waiting.get(message.id);
      this.waiting.delete(message.id);
      if (message.error) waiting?.reject(new Error(message.error.message));
      else waiting?.resolve(message.result);
      return;
    }
    this.listeners.get(message.sessionId ?? '')?.get(message.method ?? '')?.(message.params as never);
  }

  private close(): void {
    if (this.closed) return;
    this.closed = true;
    for (const { reject } of this.waiting.values()) reject(new Error('The browser has ended.'));
    this.waiting.clear();
  }
}

/** One page of the browser. */
export class DevtoolsSession {
  /** Called when the page is gone. */
  end: () => void = () => {};
  /**
   * Must stay below the field end: the executor runs at once and replaces it, and in the other
   * order the empty function would overwrite resolve.
   */
  readonly ended = new Promise<void>((resolve) => {
    this.end = resolve;
  });

  constructor(
    private readonly pipe: DevtoolsPipe,
    readonly sessionId: string,
    readonly targetId: string,
  ) {}

  send<Name extends keyof Commands>(
    method: Name,
    parameters?: Parameters<Name>[0],
  ): Promise<Commands[Name]['returnType']> {
    return this.pipe.send(method, parameters, this.sessionId);
  }

  /** For what may fail because the page has just gone. */
  try<Name extends keyof Commands>(method: Name, parameters?: Parameters<Name>[0]): void {
    this.send(method, parameters).catch(() => {});
  }

  /** A command about the page's window, which the browser itself answers. */
  ask<Name extends keyof Commands>(
    method: Name,
    parameters?: Omit<NonNullable<Parameters<Name>[0]>, 'targetId'>,
  ): Promise<Commands[Name]['returnType']> {
    // Sent without the session id. The page's own targetId comes last, so it wins over one in the
    // parameters.
    return this.pipe.send(method, { ...parameters, targetId: this.targetId } as never);
  }

  closeOther(targetId: string): void {
    this.pipe.send('Target.closeTarget', { targetId }).catch(() => {});
  }

  on<Name extends keyof Events>(method: Name, listener: (payload: Events[Name][0]) => void): void {
    this.pipe.on(method, listener, this.sessionId);
  }
}
