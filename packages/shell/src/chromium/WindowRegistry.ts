import type { CallScope } from '@pelmor/contract';
import type { PressedKey } from '../accelerators';
import { Emitter } from '../emitter';
import type {
  Bounds,
  IpcEvent,
  ProcessLoad,
  ShellIpc,
  ShellPage,
  ShellWindows,
  WindowOptions,
} from '../index';
import { OWN } from '../wire';
import { Browser, type BrowserOptions } from './Browser';
import { ChromiumPage } from './ChromiumPage';
import { ChromiumWindow } from './ChromiumWindow';
import { PageServer, type PageSource } from './PageServer';
import { DIALOG_PATH } from './pageSources';
import { processLoads } from './processLoads';

type Handler = (event: IpcEvent, ...args: never[]) => unknown;
type OwnHandler = (window: ChromiumWindow, ...args: unknown[]) => unknown;

interface RegistryEvents {
  pageCreated: [page: ShellPage];
  allWindowsClosed: [];
  /** A page wants to show this address in a window of its own. */
  opensWindow: [url: string];
}

/** What crashes twice within this time would crash again. */
const CRASH_PAUSE = 30_000;
const STEP_ASIDE = 32;
const OPENS_IN = 60_000;

/** Every open window, the browser that draws it and the line to its page. */
export class WindowRegistry extends Emitter<RegistryEvents> implements ShellWindows {
  readonly systemFrame = true;
  private readonly open = new Map<number, ChromiumWindow>();
  /** Windows that the core knows nothing of: those that hold a question, and the ready-made one. */
  private readonly apart = new Set<ChromiumWindow>();
  private readonly handlers = new Map<string, Handler>();
  private readonly messages = new Emitter<Record<string, [event: IpcEvent, ...args: never[]]>>();
  private readonly server: PageServer<ChromiumPage>;
  private browser: Promise<Browser> | null = null;
  /** Opened with the browser, and waiting to be the first window that the core creates. */
  private readyMade: Promise<ChromiumWindow> | null = null;
  private lastId = 0;
  private readonly crashes = new WeakMap<ChromiumPage | Browser, number>();

  constructor(
    source: PageSource,
    private readonly options: Omit<BrowserOptions, 'port'>,
  ) {
    super();
    this.server = new PageServer(source, (page, socket, codec) => page.connect(socket, codec));
    this.onMessage('hello', ({ page }) => {
      page.sendKeys();
      if (page.getZoomLevel() !== 0) page.tellZoom();
    });
    this.onMessage('key', ({ page }, key) => page.press(key as PressedKey));
    this.onMessage('pong', (window) => window.pong());
    this.onMessage('theme', (_window, theme) => {
      options.appearance.theme = String(theme);
    });
    this.onMessage('fit', (window, height) => window.fit(Number(height)));
    this.onMessage('placed', (window, workArea) => {
      const isFirst = window.workArea === null;
      window.workArea = workArea as Bounds;
      void (isFirst ? window.moveIntoSight(window.workArea) : window.follow());
    });
    this.onMessage('focus', (window, isFocused) => {
      const gains = isFocused === true && !window.focused;
      if (gains) for (const other of this.open.values()) other.focused = false;
      window.focused = isFocused === true;
      if (gains) window.emit('focus');
    });
    this.answer('pathsOfFiles', ({ page }, count) => page.pathsOfFiles(Number(count)));
  }

  /** Listens to the page's side of the shell. */
  onMessage(channel: string, listener: OwnHandler): void {
    this.messages.on(OWN + channel, ({ window }, ...args) => listener(window as ChromiumWindow, ...args));
  }
  answer(channel: string, handler: OwnHandler): void {
    this.handlers.set(OWN + channel, ({ window }, ...args) => handler(window as ChromiumWindow, ...args));
  }

  readonly ipc: ShellIpc = {
    handle: (channel, handler) => {
      if (this.handlers.has(channel)) throw new Error(`A second handler for ${channel}`);
      this.handlers.set(channel, handler);
    },
    removeHandler: (channel) => void this.handlers.delete(channel),
    on: (channel, listener) => this.messages.on(channel, listener),
  };

  /** Starts the browser, and its first page, while the core is still being read. */
  prepare(): void {
    this.readyMade = this.openWindow('/');
    this.readyMade.then((window) => this.apart.add(window)).catch(() => {});
  }

  async create(options: WindowOptions): Promise<ChromiumWindow> {
    const place = this.placeBesideLast(options);
    const readyMade = await this.readyMade?.catch(() => null);
    this.readyMade = null;
    const window = readyMade && !readyMade.isDestroyed() ? readyMade : await this.openWindow('/');
    this.apart.delete(window);
    window.begin({ ...place, ...options });
    this.emit('pageCreated', window.page);
    return window;
  }

  /** The browser puts each new window exactly over the last one, which then seems to be gone. */
  private placeBesideLast({ width, height }: WindowOptions): { x: number; y: number } | null {
    const last = this.focused() ?? this.all().at(-1);
    if (!last || last.isMaximized() || last.isMinimized() || last.isFullScreen()) return null;
    const bounds = last.getBounds();
    const [x, y] = [bounds.x + STEP_ASIDE, bounds.y + STEP_ASIDE];
    const area = this.workArea(bounds);
    const fits = x + width <= area.x + area.width && y + height <= area.y + area.height;
    // The desktop's frame stands around this place.
    return fits ? { x, y } : { x: area.x + STEP_ASIDE, y: area.y + STEP_ASIDE };
  }

  /** A small window for a question that no page can show. */
  async createDialogWindow(size: { width: number; height: number }): Promise<ChromiumWindow> {
    const window = await this.openWindow(DIALOG_PATH);
    this.apart.add(window);
    window.begin(size);
    window.page.send('shell:theme', this.options.appearance.theme);
    window.page.load();
    return window;
  }

  private async openWindow(path: string): Promise<ChromiumWindow> {
    this.browser ??= this.start();
    const browser = await this.browser;
    this.lastId += 1;
    const id = this.lastId;
    const page: ChromiumPage = new ChromiumPage(
      id,
      {
        answer: async (channel, args, scope) => {
          const handler = this.handlers.get(channel);
          if (!handler) throw new Error(`No handler for ${channel}`);
          return handler(this.eventOf(page, scope), ...(args as never[]));
        },
        onMessage: (channel, args, scope) =>
          this.messages.emit(channel, this.eventOf(page, scope), ...(args as never[])),
      },
      (bytes) => this.server.offered.offer(page, bytes),
    );
    const window = new ChromiumWindow(page);
    this.open.set(id, window);
    page.on('needsTicket', () => void page.giveTicket(this.server.issueTicket(page)));
    page.on('crashed', () => this.reviveSoon(page));
    window.on('closed', () => this.forget(window, browser));
    this.show(window, browser, path);
    return window;
  }

  /** Whether a page or browser has crashed, come back and crashed once more at once. */
  private keepsCrashing(what: ChromiumPage | Browser): boolean {
    const now = performance.now();
    const before = this.crashes.get(what) ?? Number.NEGATIVE_INFINITY;
    this.crashes.set(what, now);
    return now - before < CRASH_PAUSE;
  }

  /** What the page had not saved it finds again as drafts; one that crashes at once is left to the user. */
  private reviveSoon(page: ChromiumPage): void {
    if (!this.keepsCrashing(page)) page.reload();
  }

  private show(window: ChromiumWindow, browser: Browser, path: string): void {
    const giveUp = (failure: Error) => {
      // Once is enough: the window that was made ready is followed by a second try.
      if (!process.exitCode) console.error(failure.message);
      process.exitCode = 1;
      window.markClosed();
    };
    browser.open(`${path}?window=${window.page.id}`).catch(giveUp);
    const late = setTimeout(() => giveUp(new Error('The browser opened no window.')), OPENS_IN);
    void window.page.session.then(() => clearTimeout(late));
    window.on('closed', () => clearTimeout(late));
  }

  all = (): ChromiumWindow[] => [...this.open.values()].filter((window) => !this.apart.has(window));
  focused = (): ChromiumWindow | null => this.all().find((window) => window.focused) ?? null;
  ofPage = (page: ShellPage): ChromiumWindow | null => this.open.get(page.id) ?? null;

  workArea(near: { x: number; y: number }): Bounds {
    const known = this.all().flatMap(({ workArea }) => workArea ?? []);
    const distance = ({ x, y, width, height }: Bounds) =>
      Math.max(x - near.x, near.x - x - width, 0) + Math.max(y - near.y, near.y - y - height, 0);
    const [nearest] = known.sort((left, right) => distance(left) - distance(right));
    return nearest ?? { x: 0, y: 0, width: 1920, height: 1080 };
  }

  async close(): Promise<void> {
    const browser = await this.browser;
    await browser?.close();
    this.server.close();
  }

  /** Only a page can reach the clipboard. */
  copy(text: string): void {
    (this.focused() ?? this.all()[0])?.page.copy(text);
  }

  async loads(): Promise<ProcessLoad[]> {
    const browser = await this.browser;
    return processLoads((await browser?.processes()) ?? []);
  }

  private eventOf(page: ChromiumPage, scope?: CallScope): IpcEvent {
    const reply = (channel: string, ...args: unknown[]) => page.send(channel, ...args);
    return { page, window: this.ofPage(page), scope, reply };
  }

  private forget(window: ChromiumWindow, browser: Browser): void {
    const wasApart = this.apart.delete(window);
    if (!wasApart) this.options.appearance.keep(window.getBounds());
    this.open.delete(window.page.id);
    this.server.revokeTickets(window.page);
    this.server.offered.withdraw(window.page);
    if (this.open.size === 0) void browser.close();
    if (!wasApart && this.all().length === 0) this.emit('allWindowsClosed');
  }

  private async start(): Promise<Browser> {
    const browser = new Browser({ ...this.options, port: await this.server.listen() });
    browser.on('attached', (id, session) => {
      const window = this.open.get(id);
      if (!window) return;
      window.page.attach(session).catch(() => {});
      void session.ended.then(() => window.markClosed());
    });
    browser.on('opensWindow', (url) => this.emit('opensWindow', url));
    browser.on('ended', (crashed) => this.recover(browser, crashed));
    return browser;
  }

  /** Shows the windows again in a new browser, unless that one would not last either. */
  private recover(browser: Browser, crashed: boolean): void {
    const isHopeless = !crashed || this.keepsCrashing(browser);
    if (crashed && isHopeless) console.error('The browser that draws the windows keeps ending.');
    for (const window of [...this.open.values()]) {
      if (isHopeless || this.apart.has(window)) window.markClosed();
      else {
        window.page.detach();
        window.comeBack();
        this.show(window, browser, '/');
      }
    }
  }
}
