import type { WebSocket } from 'ws';
import { Emitter } from '../emitter';
import type { KeyPushes, PageKey, ShellPage, ShellPageEvents } from '../index';
import type { DevtoolsSession } from './DevtoolsPipe';
import { type EditCommand, editKeys } from './editKeys';
import type { Codec } from './PageServer';
import { type PageRequests, PageSocket } from './PageSocket';

interface PageEvents extends ShellPageEvents {
  /** The document has no line to the core yet, or lost it. */
  needsTicket: [];
  painted: [];
  crashed: [];
  /** The page is about to end, and was held back. */
  leaving: [];
}

const SAME_MOMENT = 500;

export class ChromiumPage extends Emitter<PageEvents> implements ShellPage {
  private readonly socket: PageSocket;
  private zoomLevel = 0;
  private destroyed = false;
  private crashed = false;
  private complete = false;
  private mayLeave = false;
  private navigatedAt = Number.NEGATIVE_INFINITY;
  private reloadedAt = Number.NEGATIVE_INFINITY;
  /** A dialog of the browser's own keeps the page from answering. */
  isHeldUp = false;
  private keys: [taken: string[], pushes: KeyPushes] = [[], {}];
  private allowLoad: () => void = () => {};
  private readonly loadAllowed = new Promise<void>((resolve) => {
    this.allowLoad = resolve;
  });
  private markAttached: (session: DevtoolsSession) => void = () => {};
  session = this.awaitSession();

  constructor(
    readonly id: number,
    requests: PageRequests,
    readonly offerBytes: (bytes: Uint8Array) => string,
  ) {
    super();
    this.socket = new PageSocket(requests, offerBytes, () => {
      if (!this.destroyed && !this.crashed) this.emit('needsTicket');
    });
  }

  private awaitSession(): Promise<DevtoolsSession> {
    return new Promise((resolve) => {
      this.markAttached = resolve;
    });
  }

  async attach(session: DevtoolsSession): Promise<void> {
    this.crashed = false;
    const isOwn = (frameId: string) => frameId === session.targetId;
    session.on('Page.frameNavigated', ({ frame }) => {
      if (!isOwn(frame.id)) return;
      this.crashed = false;
      this.mayLeave = false;
      this.socket.end();
      this.emit('needsTicket');
    });
    session.on('Page.lifecycleEvent', ({ frameId, name }) => {
      if (!isOwn(frameId)) return;
      if (name === 'load') this.finishLoad(true);
      if (name === 'firstPaint') this.emit('painted');
    });
    session.on('Page.javascriptDialogOpening', ({ type }) => {
      this.isHeldUp = type !== 'beforeunload';
      if (this.isHeldUp) return;
      // Answered at once, before the browser has drawn its own question; the core asks a better one.
      session.try('Page.handleJavaScriptDialog', { accept: this.mayLeave });
      if (this.mayLeave) return;
      const isRecent = (moment: number) => performance.now() - moment < SAME_MOMENT;
      if (isRecent(this.reloadedAt)) this.emit('reloadRequested');
      else if (!isRecent(this.navigatedAt)) this.emit('leaving');
    });
    session.on('Page.frameStartedNavigating', ({ frameId, navigationType }) => {
      if (isOwn(frameId) && navigationType.startsWith('reload')) this.reloadedAt = performance.now();
    });
    // A page that tries to go elsewhere stays, and that is no wish to close its window.
    session.on('Page.frameRequestedNavigation', ({ frameId }) => {
      if (isOwn(frameId)) this.navigatedAt = performance.now();
    });
    session.on('Page.javascriptDialogClosed', () => {
      this.isHeldUp = false;
    });
    session.on('Inspector.targetCrashed', () => {
      this.crashed = true;
      this.socket.end();
      this.emit('crashed');
    });
    await Promise.all([
      session.send('Page.enable'),
      session.send('Page.setLifecycleEventsEnabled', { enabled: true }),
      session.send('Inspector.enable'),
    ]);
    this.markAttached(session);
    // The document may have come before anybody could hear of it.
    this.emit('needsTicket');
  }

  /** The browser is gone, and the next one will show this page again. */
  detach(): void {
    this.socket.end();
    this.session = this.awaitSession();
  }

  /**
   * Hands over what opens the page's socket, once the core is ready for the page; the gesture lets the page
   * hold back its own end.
   */
  async giveTicket(ticket: string): Promise<void> {
    await this.loadAllowed;
    const expression = `globalThis.pelmorTicket = '${ticket}'; dispatchEvent(new Event('pelmor-ticket'))`;
    (await this.session).try('Runtime.evaluate', { expression, userGesture: true });
  }

  connect(socket: WebSocket, codec: Codec): void {
    this.socket.connect(socket, codec);
    this.finishLoad(this.complete);
  }

  /** A load counts once the document is complete and its script has reached the core. */
  private finishLoad(isComplete: boolean): void {
    const isDone = isComplete && this.socket.isConnected();
    this.complete = isComplete && !isDone;
    if (isDone) this.emit('finishedLoad');
  }

  /** From here on the page may go without being asked. */
  async letGo(): Promise<DevtoolsSession> {
    const session = await this.session;
    this.mayLeave = true;
    session.try('Runtime.evaluate', { expression: 'globalThis.pelmorMayLeave = true' });
    return session;
  }

  isConnected = (): boolean => this.socket.isConnected();
  send = (channel: string, ...args: unknown[]): void => {
    if (!this.destroyed) this.socket.push(channel, args);
  };
  isBehind = (): boolean => this.socket.isBehind();
  listensTo = (channel: string): boolean => this.socket.listensTo(channel);

  load(): void {
    this.allowLoad();
  }
  reload(options?: { ignoreCache?: boolean }): void {
    const ignoreCache = options?.ignoreCache === true;
    void this.letGo().then((session) => session.try('Page.reload', { ignoreCache }));
  }
  focus(): void {
    void this.session
      .then((session) => session.send('Page.bringToFront'))
      // The page hears of a focus that it gains, not of one that it had in the browser's eyes all along.
      .then(() => this.isConnected() && this.send('shell:askFocus'))
      .catch(() => {});
  }
  takeKeys(accelerators: string[], pushes: KeyPushes = {}): void {
    this.keys = [accelerators, pushes];
    if (this.isConnected()) this.sendKeys();
  }
  sendKeys(): void {
    this.send('shell:keys', ...this.keys);
  }
  /** The page has taken these keys already, as `takeKeys` told it to. */
  press(key: Omit<PageKey, 'prevent'>): void {
    this.emit('beforeKey', { ...key, prevent: () => {} });
  }
  /** Where the files lie that the page holds ready in `pelmorFiles`. */
  async pathsOfFiles(count: number): Promise<string[]> {
    const session = await this.session;
    const pathOf = async (index: number) => {
      const { result } = await session.send('Runtime.evaluate', { expression: `pelmorFiles[${index}]` });
      const { path } = await session.send('DOM.getFileInfo', { objectId: result.objectId ?? '' });
      return path;
    };
    return Promise.all([...Array(count).keys()].map((index) => pathOf(index).catch(() => '')));
  }
  getZoomLevel = (): number => this.zoomLevel;
  setZoomLevel(level: number): void {
    this.zoomLevel = level;
    this.tellZoom();
  }
  tellZoom(): void {
    this.send('shell:zoom', 1.2 ** this.zoomLevel);
  }
  private async devTools(): Promise<string | undefined> {
    const session = await this.session;
    return (await session.ask('Target.getDevToolsTarget').catch(() => null))?.targetId;
  }
  toggleDevTools(): void {
    void Promise.all([this.session, this.devTools()]).then(([session, open]) => {
      if (open) session.closeOther(open);
      else session.ask('Target.openDevTools').catch(() => {});
    });
  }
  /** A page that is being debugged may rightly stand still. */
  isDebugged = async (): Promise<boolean> => (await this.devTools()) !== undefined;
  paste(): void {
    this.edit('paste');
  }
  selectAll(): void {
    this.edit('selectAll');
  }
  /** Presses the keys of an editing command, so that editors with a way of their own see them too. */
  edit(command: EditCommand): void {
    void this.session.then((session) => {
      for (const key of editKeys(command)) session.try('Input.dispatchKeyEvent', key);
    });
  }
  copy(text: string): void {
    const expression = `addEventListener('copy', (event) => {
      event.clipboardData.setData('text/plain', ${JSON.stringify(text)});
      event.preventDefault();
      event.stopImmediatePropagation();
    }, { once: true, capture: true }); document.execCommand('copy')`;
    void this.session.then((session) => session.try('Runtime.evaluate', { expression, userGesture: true }));
  }
  isDestroyed = (): boolean => this.destroyed;
  isCrashed = (): boolean => this.crashed;

  destroy(): void {
    this.destroyed = true;
    this.socket.end();
    this.emit('destroyed');
  }
}
