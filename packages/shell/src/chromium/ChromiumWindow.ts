import { Emitter } from '../emitter';
import type { Bounds, ShellWindow, ShellWindowEvents, WindowOptions } from '../index';
import { isHeldBack } from '../isHeldBack';
import type { ChromiumPage } from './ChromiumPage';
import type { DevtoolsSession } from './DevtoolsPipe';

type State = 'normal' | 'minimized' | 'maximized' | 'fullscreen';
interface Placement {
  left?: number;
  top?: number;
  width?: number;
  height?: number;
  windowState?: State;
}

const PING_EVERY = 10_000;
/** So many unanswered in a row; a machine that slept has missed only one. */
const PINGS_MISSED = 2;
const HANGS_AFTER = 1500;
const SETTLES_IN = 200;

export class ChromiumWindow extends Emitter<ShellWindowEvents> implements ShellWindow {
  private bounds: Bounds = { x: 0, y: 0, width: 0, height: 0 };
  /** Where the window is, or was before it was maximised or the like. */
  private normalPlace: Placement | null = null;
  private state: State = 'normal';
  private stateBeforeFullScreen: State = 'normal';
  private visible = false;
  private destroyed = false;
  private begun = false;
  private painted = false;
  private shown = false;
  private missedPings = 0;
  private readonly pinging: NodeJS.Timeout;
  /** The browser's window takes one command after the other, the first once it is there. */
  private queue: Promise<unknown>;
  focused = false;
  workArea: Bounds | null = null;

  constructor(readonly page: ChromiumPage) {
    super();
    this.queue = page.session;
    page.on('painted', () => this.showFirst());
    page.on('leaving', () => void this.follow().then(() => this.close()));
    this.pinging = setInterval(() => this.ping(), PING_EVERY);
    this.pinging.unref();
  }

  /** From here on the window is somebody's, who hears of everything that comes after this call. */
  begin({ x, y, width, height }: WindowOptions): void {
    this.bounds = { x: x ?? 0, y: y ?? 0, width, height };
    this.place(x === undefined || y === undefined ? { width, height } : { left: x, top: y, width, height });
    this.begun = true;
    if (this.painted) setImmediate(() => this.showFirst());
  }

  /** Puts the window, which a new browser shows, where the old one had it. */
  comeBack(): void {
    const { state, normalPlace } = this;
    if (normalPlace) this.place(normalPlace);
    if (state !== 'normal') this.setState(state);
  }

  private showFirst(): void {
    this.painted = true;
    if (!this.begun || this.shown) return;
    this.shown = true;
    this.emit('readyToShow');
  }

  private command(work: (session: DevtoolsSession) => Promise<unknown>): Promise<unknown> {
    this.queue = this.queue.then(async () => work(await this.page.session)).catch(() => {});
    return this.queue;
  }

  private place(wanted: Placement): void {
    void this.command(async (session) => {
      const { windowId, bounds } = await session.ask('Browser.getWindowForTarget');
      if (wanted.width) this.normalPlace = wanted;
      // A window that is already there would be laid out once more for nothing.
      const keys = Object.keys(wanted) as (keyof Placement)[];
      if (keys.every((key) => wanted[key] === bounds[key])) return;
      const set = (placement: Placement) =>
        session.send('Browser.setWindowBounds', { windowId, bounds: placement });
      // Only a normal window can be moved, or go to another state.
      if (bounds.windowState !== 'normal' && bounds.windowState !== wanted.windowState) {
        await set({ windowState: 'normal' });
      }
      await set(wanted);
    });
    // The system moves a window by way of places that it doesn't keep.
    void this.queue.then(() => setTimeout(() => void this.follow(), SETTLES_IN));
  }

  /** Makes the page as high as its content, whatever the frame adds. */
  fit(height: number): void {
    void this.command(async (session) => {
      const { windowId } = await session.ask('Browser.getWindowForTarget');
      await session.send('Browser.setContentsSize', { windowId, height: Math.ceil(height) });
    });
  }

  /** Reads where the window is, and tells when that changed. */
  async follow(): Promise<void> {
    await this.command(async (session) => {
      const { bounds } = await session.ask('Browser.getWindowForTarget');
      if (this.destroyed) return;
      const { left = 0, top = 0, width = 0, height = 0, windowState = 'normal' } = bounds;
      const before = { ...this.bounds, state: this.state };
      this.bounds = { x: left, y: top, width, height };
      this.state = windowState;
      if (windowState === 'normal') this.normalPlace = { left, top, width, height };
      const isResized = before.width !== width || before.height !== height || before.state !== windowState;
      if (before.x !== left || before.y !== top) this.emit('move');
      if (isResized) this.emit('resize');
    });
  }

  /** The screen that it last stood on may be gone. A window whose middle shows was put there by its user. */
  async moveIntoSight(area: Bounds): Promise<void> {
    await this.follow();
    const { x, y, width, height } = this.bounds;
    const isSeen = (start: number, size: number, from: number, room: number) =>
      start + size / 2 >= from && start + size / 2 < from + room;
    const isInSight = isSeen(x, width, area.x, area.width) && isSeen(y, height, area.y, area.height);
    if (this.state !== 'normal' || isInSight) return;
    const fit = (start: number, size: number, from: number, room: number) =>
      Math.max(from, Math.min(start, from + room - size));
    this.setBounds({
      x: fit(x, width, area.x, area.width),
      y: fit(y, height, area.y, area.height),
      width: Math.min(width, area.width),
      height: Math.min(height, area.height),
    });
  }

  private ping(): void {
    if (!this.page.isConnected() || this.page.isHeldUp) {
      this.missedPings = 0;
      return;
    }
    if (this.missedPings === PINGS_MISSED) {
      void this.page.isDebugged().then((isDebugged) => isDebugged || this.emit('unresponsive'));
    }
    this.missedPings += 1;
    this.page.send('shell:ping');
  }
  pong(): void {
    this.missedPings = 0;
  }

  show(): void {
    this.visible = true;
    if (this.state === 'minimized') this.restore();
    this.focus();
  }
  /** The browser cannot hide a window, so it goes out of the way. */
  hide(): void {
    this.visible = false;
    this.minimize();
  }
  focus(): void {
    this.page.focus();
  }
  blur(): void {}

  close(): void {
    if (this.destroyed) return;
    if (!isHeldBack((event) => this.emit('close', event))) this.destroy();
  }
  destroy(): void {
    if (this.destroyed) return;
    void this.page.letGo().then((session) => {
      // A page that hangs never lets its window close.
      const killing = setTimeout(() => session.try('Page.crash'), HANGS_AFTER);
      void session.ended.then(() => clearTimeout(killing));
      session.ask('Target.closeTarget').catch(() => {});
    });
    this.markClosed();
  }
  markClosed(): void {
    if (this.destroyed) return;
    this.destroyed = true;
    this.focused = false;
    clearInterval(this.pinging);
    this.page.destroy();
    this.emit('closed');
  }

  private setState(state: State): void {
    this.state = state;
    this.place({ windowState: state });
  }
  minimize(): void {
    this.setState('minimized');
  }
  restore(): void {
    this.setState('normal');
  }
  maximize(): void {
    this.setState('maximized');
  }
  unmaximize(): void {
    this.setState('normal');
  }
  setFullScreen(flag: boolean): void {
    if (flag === this.isFullScreen()) return;
    if (flag) this.stateBeforeFullScreen = this.isMaximized() ? 'maximized' : 'normal';
    this.setState(flag ? 'fullscreen' : this.stateBeforeFullScreen);
  }
  /** Left to the system's window manager: the browser has no such window. */
  setAlwaysOnTop(): void {}
  getBounds = (): Bounds => ({ ...this.bounds });
  setBounds(bounds: Partial<Bounds>): void {
    this.bounds = { ...this.bounds, ...bounds };
    const { x, y, width, height } = this.bounds;
    this.place({ left: x, top: y, width, height });
    this.emit('move');
    this.emit('resize');
  }
  isDestroyed = (): boolean => this.destroyed;
  isVisible = (): boolean => this.visible;
  isMinimized = (): boolean => this.state === 'minimized';
  isMaximized = (): boolean => this.state === 'maximized';
  isFullScreen = (): boolean => this.state === 'fullscreen';
  isFocused = (): boolean => this.focused;
}
