import type { Protocol } from 'devtools-protocol';
import type { WebSocket } from 'ws';
import { decode, encode } from '../codec';
import { Emitter } from '../emitter';
import type { ShellPage, ShellPageEvents } from '../index';
import type { CoreMessage, PageMessage } from '../wire';
import type { DevtoolsSession } from './DevtoolsPipe';

/** What a page asks and tells; answered by the core's handlers and by the shell's own. */
export interface PageRequests {
  answer(page: ChromiumPage, channel: string, args: unknown[]): Promise<unknown>;
  hear(page: ChromiumPage, channel: string, args: unknown[]): void;
}

interface PageEvents extends ShellPageEvents {
  /** A new document, which needs a ticket of its own. */
  navigated: [];
  painted: [];
  crashed: [];
  /** The page is about to go, and its own guard asks whether it may. */
  leaving: [answer: (mayLeave: boolean) => void];
}

export class ChromiumPage extends Emitter<PageEvents> implements ShellPage {
  private socket: WebSocket | null = null;
  /** Pushes for a page that is still loading. */
  private waiting: CoreMessage[] = [];
  private readonly heard = new Set<string>();
  private zoomLevel = 0;
  private destroyed = false;
  private crashed = false;
  private complete = false;
  private allowLoad: () => void = () => {};
  private readonly loadAllowed = new Promise<void>((resolve) => {
    this.allowLoad = resolve;
  });
  private markAttached: (session: DevtoolsSession) => void = () => {};
  session = new Promise<DevtoolsSession>((resolve) => {
    this.markAttached = resolve;
  });

  constructor(
    readonly id: number,
    private readonly requests: PageRequests,
  ) {
    super();
  }

  /** The browser asks for the document as soon as its window opens; it is given once both sides are ready. */
  async admitted(): Promise<void> {
    await Promise.all([this.loadAllowed, this.session]);
  }

  async attach(session: DevtoolsSession): Promise<void> {
    this.crashed = false;
    const isOwn = (frameId: string) => frameId === session.targetId;
    session.on('Page.frameNavigated', ({ frame }) => {
      if (isOwn(frame.id)) this.emit('navigated');
    });
    session.on('Page.lifecycleEvent', ({ frameId, name }) => {
      if (!isOwn(frameId)) return;
      if (name === 'load') this.finishLoad(true);
      if (name === 'firstPaint') this.emit('painted');
    });
    session.on('Page.javascriptDialogOpening', (dialog) => this.answerDialog(session, dialog));
    session.on('Inspector.targetCrashed', () => {
      this.crashed = true;
      this.emit('crashed');
    });
    await Promise.all([
      session.send('Page.enable'),
      session.send('Page.setLifecycleEventsEnabled', { enabled: true }),
      session.send('Inspector.enable'),
    ]);
    this.markAttached(session);
  }

  private answerDialog(session: DevtoolsSession, { type }: Protocol.Page.JavascriptDialogOpeningEvent): void {
    if (type !== 'beforeunload') return;
    const answer = (accept: boolean) =>
      void session.send('Page.handleJavaScriptDialog', { accept }).catch(() => {});
    this.emit('leaving', answer);
  }

  /** Hands over what opens the page's socket; the gesture lets the page hold back its own close. */
  giveTicket(ticket: string): void {
    const expression = `globalThis.pelmorTicket = '${ticket}'; dispatchEvent(new Event('pelmor-ticket'))`;
    this.session
      .then((session) => session.send('Runtime.evaluate', { expression, userGesture: true }))
      .catch(() => {});
  }

  connect(socket: WebSocket): void {
    this.socket?.terminate();
    this.socket = socket;
    this.heard.clear();
    socket.on('message', (data) => this.receive(decode(data as Buffer) as PageMessage));
    socket.on('close', () => {
      if (this.socket === socket) this.socket = null;
    });
    for (const message of this.waiting.splice(0)) this.post(message);
    this.finishLoad(this.complete);
  }

  isConnected = (): boolean => this.socket !== null;

  /** A load counts once the document is complete and its script has reached the core. */
  private finishLoad(isComplete: boolean): void {
    this.complete = isComplete && !this.socket;
    if (isComplete && this.socket) this.emit('finishedLoad');
  }

  private receive(message: PageMessage): void {
    if (message[0] === 'listens') {
      const [, channel, listens] = message;
      if (listens) this.heard.add(channel);
      else this.heard.delete(channel);
    } else if (message[0] === 'tell') this.requests.hear(this, message[1], message[2]);
    else void this.answer(message[1], message[2], message[3]);
  }

  private async answer(id: number, channel: string, args: unknown[]): Promise<void> {
    const socket = this.socket;
    try {
      const result = await this.requests.answer(this, channel, args);
      this.post(['answer', id, result], socket);
    } catch (failure) {
      const { message, code } = failure as { message?: string; code?: unknown };
      const text = message ?? String(failure);
      this.post(['failure', id, { message: text, ...(typeof code === 'string' && { code }) }], socket);
    }
  }

  private post(message: CoreMessage, socket = this.socket): void {
    if (socket && socket.readyState === socket.OPEN) socket.send(encode(message));
  }

  send(channel: string, ...args: unknown[]): void {
    if (this.destroyed) return;
    const message: CoreMessage = ['push', channel, args];
    if (this.socket) this.post(message);
    else this.waiting.push(message);
  }
  listensTo = (channel: string): boolean => this.heard.has(channel);

  load(): void {
    this.allowLoad();
  }
  reload(options?: { ignoreCache?: boolean }): void {
    const ignoreCache = options?.ignoreCache === true;
    this.session.then((session) => session.send('Page.reload', { ignoreCache })).catch(() => {});
  }
  focus(): void {
    this.session.then((session) => session.send('Page.bringToFront')).catch(() => {});
  }
  getZoomLevel = (): number => this.zoomLevel;
  setZoomLevel(level: number): void {
    this.zoomLevel = level;
  }
  toggleDevTools(): void {
    this.session.then((session) => session.ask('Target.openDevTools')).catch(() => {});
  }
  selectAll(): void {}
  isDestroyed = (): boolean => this.destroyed;
  isCrashed = (): boolean => this.crashed;

  destroy(): void {
    this.destroyed = true;
    this.socket?.terminate();
    this.emit('destroyed');
  }
}
