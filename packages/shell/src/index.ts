// All that the core knows of the desktop: whoever draws the windows implements this and nothing else.
import type { CallScope } from '@pelmor/contract';
import type { PressedKey } from './accelerators';

export interface Bounds {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** Takes back what the call that returned it did. */
export type Release = () => void;

/** A notice that its listener can hold back. */
export interface Preventable {
  prevent(): void;
}

export interface Shell {
  readonly app: ShellApp;
  readonly windows: ShellWindows;
  readonly ipc: ShellIpc;
  readonly menus: ShellMenus;
  readonly dialogs: ShellDialogs;
  readonly system: ShellSystem;
  readonly secrets: ShellSecrets;
}

export interface ShellPaths {
  userData: string;
  logs: string;
  temp: string;
  home: string;
  /** Where shipped files lie: themes, starter projects, default settings. */
  resources: string;
}

export interface ProcessLoad {
  type: string;
  /** Working set in kilobytes. */
  memory: number;
  cpu: number;
}

export interface ShellAppEvents {
  ready: [];
  allWindowsClosed: [];
  pageCreated: [page: ShellPage];
  quitRequested: [event: Preventable];
  /** A further start of the application, which has handed over its data and ended. */
  secondLaunch: [argv: string[], workingFolder: string, data: unknown];
  /** macOS */
  reopen: [];
  openFile: [path: string, event: Preventable];
  openUrl: [url: string];
}

export interface ShellApp {
  readonly name: string;
  readonly version: string;
  readonly isPackaged: boolean;
  readonly platform: 'darwin' | 'win32' | 'linux';
  readonly arch: string;
  readonly argv: readonly string[];
  readonly paths: ShellPaths;
  on<Name extends keyof ShellAppEvents>(
    name: Name,
    listener: (...args: ShellAppEvents[Name]) => void,
  ): Release;
  /** False when another instance runs: it has then received the data, and this one should quit. */
  lock(data: unknown): Promise<boolean>;
  /** Asks to end: fires `quitRequested`, then closes every window, each with its `close` event, and exits. */
  quit(): void;
  /** The next end of this process is followed by a new start. */
  relaunch(): void;
  /** Ends at once: nothing is asked and no window is waited for. */
  exit(code: number): void;
  bringToFront(): void;
  registerProtocol(scheme: string): void;
  metrics(): Promise<ProcessLoad[]>;
}

export interface WindowOptions {
  width: number;
  height: number;
  x?: number;
  y?: number;
  minWidth?: number;
  minHeight?: number;
}

export interface ShellWindowEvents {
  readyToShow: [];
  focus: [];
  /** Every request to close, the user's and the code's. */
  close: [event: Preventable];
  closed: [];
  unresponsive: [];
  move: [];
  resize: [];
  /** macOS: before the first change of a gesture. */
  willResize: [];
}

export interface ShellWindow {
  readonly page: ShellPage;
  on<Name extends keyof ShellWindowEvents>(
    name: Name,
    listener: (...args: ShellWindowEvents[Name]) => void,
  ): Release;
  show(): void;
  hide(): void;
  focus(): void;
  blur(): void;
  /** Asks `close` first. */
  close(): void;
  destroy(): void;
  minimize(): void;
  restore(): void;
  maximize(): void;
  unmaximize(): void;
  setFullScreen(flag: boolean): void;
  setAlwaysOnTop(flag: boolean): void;
  getBounds(): Bounds;
  setBounds(bounds: Partial<Bounds>): void;
  isDestroyed(): boolean;
  isVisible(): boolean;
  isMinimized(): boolean;
  isMaximized(): boolean;
  isFullScreen(): boolean;
  isFocused(): boolean;
}

export interface ShellWindows {
  create(options: WindowOptions): Promise<ShellWindow>;
  all(): ShellWindow[];
  focused(): ShellWindow | null;
  ofPage(page: ShellPage): ShellWindow | null;
  /** The part of the display nearest a point that windows may cover. */
  workArea(near: { x: number; y: number }): Bounds;
  /** Whether the system draws its own frame, so that the page needs no buttons of its own. */
  readonly systemFrame: boolean;
}

/** A key before the page or the system's browser sees it. */
export interface PageKey extends Preventable, PressedKey {}

/** By accelerator, the channel and what it carries. */
export type KeyPushes = Record<string, [channel: string, ...args: unknown[]]>;

export interface ShellPageEvents {
  /** Each completed load, reloads too. */
  finishedLoad: [];
  destroyed: [];
  beforeKey: [key: PageKey];
  /** The developer tools would have reloaded the page, which was held back. */
  reloadRequested: [];
}

export interface ShellPage {
  readonly id: number;
  on<Name extends keyof ShellPageEvents>(
    name: Name,
    listener: (...args: ShellPageEvents[Name]) => void,
  ): Release;
  load(): void;
  reload(options?: { ignoreCache?: boolean }): void;
  focus(): void;
  /**
   * Names the keys that `beforeKey` takes, written as in menus. The page must keep a key from the browser at
   * once, without asking the core, so one that isn't named here never reaches `beforeKey`. Keys that only push
   * something to their own page stand in `pushes`: the page hears it before the next letter is typed.
   */
  takeKeys(accelerators: string[], pushes?: KeyPushes): void;
  send(channel: string, ...args: unknown[]): void;
  /**
   * An address at which the page can `fetch` these bytes, once and soon. In a message, 50 MB would stall it for
   * seconds.
   */
  offerBytes(bytes: Uint8Array): string;
  /** Whether much of what it was sent still waits to be taken in. */
  isBehind(): boolean;
  /** Whether the page has a listener on that pushed channel. */
  listensTo(channel: string): boolean;
  getZoomLevel(): number;
  setZoomLevel(level: number): void;
  toggleDevTools(): void;
  selectAll(): void;
  paste(): void;
  isDestroyed(): boolean;
  isCrashed(): boolean;
}

export interface IpcEvent {
  readonly page: ShellPage;
  readonly window: ShellWindow | null;
  /** What the caller meant; absent when it didn't say. */
  readonly scope?: CallScope;
  reply(channel: string, ...args: unknown[]): void;
}

export interface ShellIpc {
  /** Answers a request channel. A second handler on one channel throws. */
  handle(channel: string, handler: (event: IpcEvent, ...args: never[]) => unknown): void;
  removeHandler(channel: string): void;
  /** Hears a one-way channel. */
  on(channel: string, listener: (event: IpcEvent, ...args: never[]) => void): Release;
}

export type MenuRole =
  | 'quit'
  | 'undo'
  | 'redo'
  | 'cut'
  | 'copy'
  | 'paste'
  | 'pasteAndMatchStyle'
  | 'selectAll'
  | 'reload'
  | 'resetZoom'
  | 'toggleFullScreen'
  | 'minimize'
  | 'services'
  | 'hide'
  | 'hideOthers'
  | 'unhide'
  | 'zoom'
  | 'front';

export interface MenuItem {
  type?: 'separator';
  label?: string;
  sublabel?: string;
  tooltip?: string;
  enabled?: boolean;
  submenu?: MenuItem[];
  role?: MenuRole;
  action?: (focused: ShellWindow | null) => void;
  accelerator?: string;
  /** The accelerator is shown but not bound: somebody else handles the key. */
  displayOnly?: boolean;
}

export interface ShellMenus {
  setApplicationMenu(menus: MenuItem[]): void;
  /** Resolves when the menu has closed. */
  popup(items: MenuItem[], window: ShellWindow, position?: { x: number; y: number }): Promise<void>;
}

export interface MessageOptions {
  type?: 'none' | 'info' | 'warning' | 'error' | 'question';
  buttons: string[];
  defaultId?: number;
  cancelId?: number;
  title?: string;
  message: string;
  detail?: string;
  /** The user didn't cause it: it waits for a pause in their work, or a key meant for a text would answer it. */
  isUnasked?: boolean;
  /** For what can't be undone: where it comes so late that the user is writing again, Enter cancels it. */
  mayBeLate?: boolean;
}

export interface FileFilter {
  name: string;
  extensions: string[];
}

export interface OpenOptions {
  title?: string;
  defaultPath?: string;
  filters?: FileFilter[];
  kind: 'file' | 'folder';
  multiple?: boolean;
  createFolders?: boolean;
}

export interface SaveOptions {
  title?: string;
  defaultPath?: string;
  filters?: FileFilter[];
}

export interface ShellDialogs {
  /**
   * The index of the button chosen. Without a parent, or over a page that hangs, it has a window of its own. The signal
   * cancels it.
   */
  message(parent: ShellWindow | null, options: MessageOptions, signal?: AbortSignal): Promise<number>;
  /** No paths when cancelled. */
  open(parent: ShellWindow | null, options: OpenOptions): Promise<string[]>;
  save(parent: ShellWindow | null, options: SaveOptions): Promise<string | null>;
}

export interface ShellSystem {
  openExternal(url: string): Promise<void>;
  trashItem(path: string): Promise<void>;
  showItemInFolder(path: string): void;
  writeClipboardText(text: string): void;
  /** Runs a program with the rights of an administrator, after the system has asked for them. */
  runElevated(program: string, args: string[]): Promise<number>;
}

/** Protects texts with a key that only this user can use. */
export interface ShellSecrets {
  protect(text: string): Promise<string>;
  /** Null when the text was protected by another user or the key is gone. */
  reveal(protectedText: string): Promise<string | null>;
}
