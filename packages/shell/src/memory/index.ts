// A desktop without a display: windows are records, a person's answers are given in advance by the text
// of the button. The core runs on it unchanged, so its channels can be driven without a browser.
import type { CallScope } from '@pelmor/contract';
import { matchesAccelerator } from '../accelerators';
import { Emitter } from '../emitter';
import type {
  Bounds,
  IpcEvent,
  KeyPushes,
  MenuItem,
  MessageOptions,
  OpenOptions,
  PageKey,
  ProcessLoad,
  Release,
  SaveOptions,
  Shell,
  ShellAppEvents,
  ShellPage,
  ShellPageEvents,
  ShellPaths,
  ShellWindow,
  ShellWindowEvents,
  WindowOptions,
} from '../index';
import { isHeldBack } from '../isHeldBack';

type AnyEvents = Record<string, unknown[]>;
type Listener = (...args: never[]) => void;
type AnyListener = (...args: unknown[]) => void;

const copy = <Value>(value: Value): Value => structuredClone(value);

export interface MemoryShellOptions {
  paths: ShellPaths;
  version?: string;
  isPackaged?: boolean;
  platform?: 'darwin' | 'win32' | 'linux';
  argv?: string[];
  /** What was protected before can't be revealed. */
  keyringIsLocked?: boolean;
}

/** The page's end of the line, with the members that the bridge is built on. */
export class MemoryPage extends Emitter<ShellPageEvents> implements ShellPage {
  private readonly heard = new Emitter<AnyEvents>();
  private zoomLevel = 0;
  private destroyed = false;
  private takenKeys: string[] = [];
  private keyPushes: KeyPushes = {};
  loads = 0;

  constructor(
    readonly id: number,
    private readonly shell: MemoryShell,
  ) {
    super();
  }

  // The core's side.
  send(channel: string, ...args: unknown[]): void {
    if (!this.destroyed) this.heard.emit(channel, ...copy(args));
  }
  offerBytes = (bytes: Uint8Array): string => `data:;base64,${Buffer.from(bytes).toString('base64')}`;
  isBehind = (): boolean => false;
  listensTo = (channel: string): boolean => this.heard.count(channel) > 0;
  load(): void {
    this.loads += 1;
    queueMicrotask(() => this.emit('finishedLoad'));
  }
  reload = (): void => this.load();
  focus(): void {}
  takeKeys(accelerators: string[], pushes: KeyPushes = {}): void {
    this.takenKeys = accelerators;
    this.keyPushes = pushes;
  }
  getZoomLevel = (): number => this.zoomLevel;
  setZoomLevel(level: number): void {
    this.zoomLevel = level;
  }
  toggleDevTools(): void {}
  paste(): void {}
  selectAll(): void {}
  isDestroyed = (): boolean => this.destroyed;
  isCrashed = (): boolean => false;
  destroy(): void {
    this.destroyed = true;
    this.emit('destroyed');
  }

  // The page's side.
  readonly connection = {
    platform: 'linux',
    invoke: async (channel: string, args: unknown[], scope?: CallScope): Promise<unknown> => {
      const handler = this.shell.handlers.get(channel);
      if (!handler) throw new Error(`No handler for ${channel}`);
      return copy(await handler(this.event(scope), ...(copy(args) as never[])));
    },
    send: (channel: string, args: unknown[], scope?: CallScope): void => {
      this.shell.messages.emit(channel, this.event(scope), ...copy(args));
    },
    on: (channel: string, listener: Listener): void => {
      this.heard.on(channel, listener as AnyListener);
    },
    off: (channel: string, listener: Listener): void => this.heard.off(channel, listener as AnyListener),
    removeAll: (channel: string): void => this.heard.removeAll(channel),
    pathForFile: (file: unknown): string => String((file as { path?: string }).path ?? ''),
  };

  private event(scope?: CallScope): IpcEvent {
    return {
      page: this,
      scope,
      window: this.shell.windows.ofPage(this),
      reply: (channel, ...args) => this.send(channel, ...args),
    };
  }

  /** Presses a key; true when the core took it. */
  press(
    key: string,
    modifiers: Partial<Record<'control' | 'meta' | 'shift' | 'alt', boolean>> = {},
  ): boolean {
    let taken = false;
    const isMac = this.shell.app.platform === 'darwin';
    const pressed: PageKey = {
      key,
      code: key.length === 1 ? `Key${key.toUpperCase()}` : key,
      meta: false,
      control: false,
      shift: false,
      alt: false,
      ...modifiers,
      prevent: () => {
        taken = true;
      },
    };
    const isPressed = (accelerator: string) => matchesAccelerator(accelerator, pressed, isMac);
    const [, push] = Object.entries(this.keyPushes).find(([accelerator]) => isPressed(accelerator)) ?? [];
    if (push) {
      this.send(...push);
      return true;
    }
    if (this.takenKeys.some(isPressed)) {
      this.emit('beforeKey', pressed);
    }
    return taken;
  }
}

export class MemoryWindow extends Emitter<ShellWindowEvents> implements ShellWindow {
  private bounds: Bounds;
  private state = { visible: false, minimized: false, maximized: false, fullScreen: false, destroyed: false };

  constructor(
    readonly page: MemoryPage,
    private readonly shell: MemoryShell,
    options: WindowOptions,
  ) {
    super();
    this.bounds = { x: options.x ?? 0, y: options.y ?? 0, width: options.width, height: options.height };
  }
  show(): void {
    this.state.visible = true;
    this.focus();
  }
  hide(): void {
    this.state.visible = false;
  }
  focus(): void {
    this.shell.focusedWindow = this;
    this.emit('focus');
  }
  blur(): void {
    if (this.shell.focusedWindow === this) this.shell.focusedWindow = null;
  }
  close(): void {
    if (this.state.destroyed) return;
    if (!isHeldBack((event) => this.emit('close', event))) this.destroy();
  }
  destroy(): void {
    if (this.state.destroyed) return;
    this.state.destroyed = true;
    this.blur();
    this.page.destroy();
    this.emit('closed');
    if (this.shell.windows.all().length === 0) this.shell.appEvents.emit('allWindowsClosed');
  }
  minimize(): void {
    this.state.minimized = true;
  }
  restore(): void {
    this.state.minimized = false;
  }
  maximize(): void {
    this.state.maximized = true;
    this.emit('resize');
  }
  unmaximize(): void {
    this.state.maximized = false;
    this.emit('resize');
  }
  setFullScreen(flag: boolean): void {
    this.state.fullScreen = flag;
  }
  setAlwaysOnTop(): void {}
  getBounds = (): Bounds => ({ ...this.bounds });
  setBounds(bounds: Partial<Bounds>): void {
    this.bounds = { ...this.bounds, ...bounds };
    this.emit('move');
    this.emit('resize');
  }
  isDestroyed = (): boolean => this.state.destroyed;
  isVisible = (): boolean => this.state.visible;
  isMinimized = (): boolean => this.state.minimized;
  isMaximized = (): boolean => this.state.maximized;
  isFullScreen = (): boolean => this.state.fullScreen;
  isFocused = (): boolean => this.shell.focusedWindow === this;
}

export class MemoryShell implements Shell {
  readonly handlers = new Map<string, (event: IpcEvent, ...args: never[]) => unknown>();
  readonly messages = new Emitter<AnyEvents>();
  readonly appEvents = new Emitter<ShellAppEvents>();
  readonly opened: MemoryWindow[] = [];
  focusedWindow: MemoryWindow | null = null;

  /** Every dialog shown so far, and what the next ones are answered: button texts, chosen paths, menu labels. */
  readonly shownMessages: MessageOptions[] = [];
  readonly answers: string[] = [];
  readonly chosenPaths: (string[] | null)[] = [];
  readonly shownMenus: MenuItem[][] = [];
  readonly menuChoices: string[] = [];
  readonly openedExternally: string[] = [];
  readonly trashed: string[] = [];
  readonly revealed: string[] = [];
  clipboard = '';
  applicationMenu: MenuItem[] = [];
  exitCode: number | null = null;
  relaunches = false;
  trash: (path: string) => Promise<void> = async () => {
    throw new Error('This shell has no trash.');
  };

  private readonly keyringIsLocked: boolean;

  constructor({ keyringIsLocked = false, ...options }: MemoryShellOptions) {
    Object.assign(this.app, options);
    this.keyringIsLocked = keyringIsLocked;
  }

  readonly app = {
    name: 'Pelmor',
    version: '0.1.0',
    isPackaged: false,
    platform: 'linux' as 'darwin' | 'win32' | 'linux',
    arch: 'x64',
    argv: [] as string[],
    paths: { userData: '', logs: '', temp: '', home: '', resources: '' } as ShellPaths,
    on: <Name extends keyof ShellAppEvents>(
      name: Name,
      listener: (...args: ShellAppEvents[Name]) => void,
    ): Release => this.appEvents.on(name, listener),
    lock: async (): Promise<boolean> => true,
    quit: (): void => {
      if (isHeldBack((event) => this.appEvents.emit('quitRequested', event))) return;
      for (const window of this.windows.all()) window.close();
      this.exitCode ??= 0;
    },
    relaunch: (): void => {
      this.relaunches = true;
    },
    exit: (code: number): void => {
      this.exitCode = code;
    },
    bringToFront: (): void => {},
    registerProtocol: (): void => {},
    metrics: async (): Promise<ProcessLoad[]> => [
      { type: 'Browser', memory: Math.round(process.memoryUsage().rss / 1024), cpu: 0 },
    ],
  };

  readonly windows = {
    systemFrame: true,
    create: async (options: WindowOptions): Promise<MemoryWindow> => {
      const window = new MemoryWindow(new MemoryPage(this.opened.length + 1, this), this, options);
      this.opened.push(window);
      this.appEvents.emit('pageCreated', window.page);
      window.page.on('finishedLoad', () => {
        if (window.page.loads === 1) window.emit('readyToShow');
      });
      return window;
    },
    all: (): MemoryWindow[] => this.opened.filter((window) => !window.isDestroyed()),
    focused: (): MemoryWindow | null => this.focusedWindow,
    ofPage: (page: ShellPage): MemoryWindow | null =>
      this.opened.find((window) => window.page === page) ?? null,
    workArea: (): Bounds => ({ x: 0, y: 0, width: 1920, height: 1080 }),
  };

  readonly ipc = {
    handle: (channel: string, handler: (event: IpcEvent, ...args: never[]) => unknown): void => {
      if (this.handlers.has(channel)) throw new Error(`A second handler for ${channel}`);
      this.handlers.set(channel, handler);
    },
    removeHandler: (channel: string): void => {
      this.handlers.delete(channel);
    },
    on: (channel: string, listener: (event: IpcEvent, ...args: never[]) => void): Release =>
      this.messages.on(channel, listener as AnyListener),
  };

  readonly menus = {
    setApplicationMenu: (menus: MenuItem[]): void => {
      this.applicationMenu = menus;
    },
    popup: async (items: MenuItem[], window: ShellWindow): Promise<void> => {
      this.shownMenus.push(items);
      const choice = this.menuChoices.shift();
      if (choice !== undefined) findItem(items, choice)?.action?.(window);
    },
  };

  readonly dialogs = {
    message: async (
      _parent: ShellWindow | null,
      options: MessageOptions,
      signal?: AbortSignal,
    ): Promise<number> => {
      this.shownMessages.push(options);
      const answer = this.answers.shift();
      if (answer === undefined && signal)
        await new Promise((resolve) => signal.addEventListener('abort', resolve));
      if (answer === undefined) return options.cancelId ?? options.buttons.length - 1;
      const index = options.buttons.indexOf(answer);
      if (index < 0) throw new Error(`"${answer}" is no button of: ${options.buttons.join(', ')}`);
      return index;
    },
    open: async (_parent: ShellWindow | null, _options: OpenOptions): Promise<string[]> =>
      this.chosenPaths.shift() ?? [],
    save: async (_parent: ShellWindow | null, _options: SaveOptions): Promise<string | null> =>
      this.chosenPaths.shift()?.[0] ?? null,
  };

  readonly system = {
    openExternal: async (url: string): Promise<void> => {
      this.openedExternally.push(url);
    },
    trashItem: async (path: string): Promise<void> => {
      await this.trash(path);
      this.trashed.push(path);
    },
    showItemInFolder: (path: string): void => {
      this.revealed.push(path);
    },
    writeClipboardText: (text: string): void => {
      this.clipboard = text;
    },
    runElevated: async (): Promise<number> => 1,
  };

  readonly secrets = {
    protect: async (text: string): Promise<string> => Buffer.from(text).toString('base64'),
    reveal: async (text: string): Promise<string | null> =>
      this.keyringIsLocked ? null : Buffer.from(text, 'base64').toString(),
  };

  /** A further start of the application, which hands over what it was given. */
  startAgain(args: string[], workingFolder = this.app.paths.home): void {
    this.appEvents.emit('secondLaunch', [...this.app.argv, ...args], workingFolder, { args });
  }

  /** Chooses an item of the application menu by its label. */
  chooseMenu(label: string): void {
    const item = findItem(this.applicationMenu, label);
    if (!item) throw new Error(`The menu has no "${label}"`);
    item.action?.(this.focusedWindow);
  }
}

function findItem(items: MenuItem[], label: string): MenuItem | undefined {
  for (const item of items) {
    if (item.label === label) return item;
    const below = item.submenu && findItem(item.submenu, label);
    if (below) return below;
  }
  return undefined;
}
