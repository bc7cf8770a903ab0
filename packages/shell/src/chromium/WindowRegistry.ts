import { Emitter } from '../emitter';
import type {
  Bounds,
  IpcEvent,
  ShellIpc,
  ShellPage,
  ShellWindow,
  ShellWindows,
  WindowOptions,
} from '../index';
import { OWN } from '../wire';
import { Browser, type BrowserOptions } from './Browser';
import { ChromiumPage } from './ChromiumPage';
import { ChromiumWindow } from './ChromiumWindow';
import { PageServer, type PageSource } from './PageServer';

type Handler = (event: IpcEvent, ...args: never[]) => unknown;

interface RegistryEvents {
  pageCreated: [page: ShellPage];
  allWindowsClosed: [];
}

/** Every open window, the browser that draws it and the socket of its page. */
export class WindowRegistry extends Emitter<RegistryEvents> implements ShellWindows {
  readonly systemFrame = true;
  private readonly open = new Map<number, ChromiumWindow>();
  private readonly handlers = new Map<string, Handler>();
  private readonly messages = new Emitter<Record<string, [event: IpcEvent, ...args: never[]]>>();
  private readonly server: PageServer<ChromiumPage>;
  private browser: Promise<Browser> | null = null;
  private lastId = 0;

  constructor(
    source: PageSource,
    private readonly options: Omit<BrowserOptions, 'port'>,
  ) {
    super();
    this.server = new PageServer(
      source,
      async (url) => this.open.get(Number(url.searchParams.get('window')))?.page.admitted(),
      (page, socket) => page.connect(socket),
    );
  }

  /** The shell's own channels stand beside the core's. */
  own(channel: string, handler: Handler): void {
    this.handlers.set(OWN + channel, handler);
  }

  readonly ipc: ShellIpc = {
    handle: (channel, handler) => {
      if (this.handlers.has(channel)) throw new Error(`A second handler for ${channel}`);
      this.handlers.set(channel, handler);
    },
    removeHandler: (channel) => void this.handlers.delete(channel),
    on: (channel, listener) => this.messages.on(channel, listener),
  };

  async create(options: WindowOptions): Promise<ChromiumWindow> {
    this.browser ??= this.start();
    const browser = await this.browser;
    this.lastId += 1;
    const page = new ChromiumPage(this.lastId, {
      answer: async (from, channel, args) => {
        const handler = this.handlers.get(channel);
        if (!handler) throw new Error(`No handler for ${channel}`);
        return handler(this.eventOf(from), ...(args as never[]));
      },
      hear: (from, channel, args) => this.messages.emit(channel, this.eventOf(from), ...(args as never[])),
    });
    const window = new ChromiumWindow(page, options);
    this.open.set(page.id, window);
    window.on('closed', () => this.forget(window, browser));
    this.emit('pageCreated', page);
    browser.open(page.id, options).catch((failure) => {
      console.error((failure as Error).message);
      window.markClosed();
    });
    return window;
  }

  all = (): ChromiumWindow[] => [...this.open.values()];
  focused = (): ChromiumWindow | null => this.all().find((window) => window.focused) ?? null;
  ofPage = (page: ShellPage): ChromiumWindow | null => this.open.get(page.id) ?? null;
  workArea = (): Bounds => ({ x: 0, y: 0, width: 1920, height: 1080 });

  async close(): Promise<void> {
    const browser = await this.browser;
    await browser?.close();
    this.server.close();
  }

  private eventOf(page: ChromiumPage): IpcEvent {
    const window: ShellWindow | null = this.ofPage(page);
    return { page, window, reply: (channel, ...args) => page.send(channel, ...args) };
  }

  private forget(window: ChromiumWindow, browser: Browser): void {
    this.open.delete(window.page.id);
    this.server.revokeTickets(window.page);
    if (this.open.size > 0) return;
    browser.letGo();
    this.emit('allWindowsClosed');
  }

  private async start(): Promise<Browser> {
    const browser = new Browser({ ...this.options, port: await this.server.listen() });
    browser.on('attached', (id, session) => {
      const window = this.open.get(id);
      if (!window) return;
      const { page } = window;
      page.on('navigated', () => page.giveTicket(this.server.issueTicket(page)));
      page.attach(session).catch(() => {});
      browser.on('detached', (targetId) => {
        if (targetId === session.targetId) window.markClosed();
      });
    });
    browser.on('ended', () => {
      for (const window of this.all()) window.markClosed();
    });
    return browser;
  }
}
