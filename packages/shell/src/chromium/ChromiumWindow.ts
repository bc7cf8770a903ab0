import { Emitter } from '../emitter';
import type { Bounds, Preventable, ShellWindow, ShellWindowEvents, WindowOptions } from '../index';
import type { ChromiumPage } from './ChromiumPage';

type State = 'normal' | 'minimized' | 'maximized' | 'fullscreen';

export class ChromiumWindow extends Emitter<ShellWindowEvents> implements ShellWindow {
  private bounds: Bounds;
  private state: State = 'normal';
  private visible = false;
  private destroyed = false;
  private shown = false;
  focused = false;
  /** Commands for the browser's window run in turn, the first once there is a window. */
  private queue: Promise<unknown>;

  constructor(
    readonly page: ChromiumPage,
    options: WindowOptions,
  ) {
    super();
    const { x = 0, y = 0, width, height } = options;
    this.bounds = { x, y, width, height };
    this.queue = page.session;
    page.on('painted', () => this.showFirst());
    page.on('leaving', (answer) => void this.askToLeave(answer));
    if (options.x !== undefined && options.y !== undefined) this.place({ left: x, top: y, width, height });
    else void this.follow();
  }

  private place(bounds: {
    left?: number;
    top?: number;
    width?: number;
    height?: number;
    windowState?: State;
  }): void {
    this.queue = this.queue
      .then(async () => {
        const session = await this.page.session;
        const { windowId, bounds: current } = await session.ask('Browser.getWindowForTarget');
        // Only a normal window can change its place or go to another state.
        if (current.windowState !== 'normal' && current.windowState !== bounds.windowState) {
          await session.send('Browser.setWindowBounds', { windowId, bounds: { windowState: 'normal' } });
        }
        await session.send('Browser.setWindowBounds', { windowId, bounds });
      })
      .catch(() => {});
    void this.follow();
  }

  /** Reads where the window is, and tells when that changed. */
  async follow(): Promise<void> {
    await this.queue;
    if (this.destroyed) return;
    const session = await this.page.session;
    const found = await session.ask('Browser.getWindowForTarget').catch(() => null);
    if (!found || this.destroyed) return;
    const { left = 0, top = 0, width = 0, height = 0, windowState = 'normal' } = found.bounds;
    const before = this.bounds;
    const stateBefore = this.state;
    this.bounds = { x: left, y: top, width, height };
    this.state = windowState;
    if (before.x !== left || before.y !== top) this.emit('move');
    if (before.width !== width || before.height !== height || stateBefore !== windowState)
      this.emit('resize');
  }

  private showFirst(): void {
    if (this.shown) return;
    this.shown = true;
    this.emit('readyToShow');
  }

  /** The page held back its end: the user closes the window, or the document is replaced. */
  private async askToLeave(answer: (mayLeave: boolean) => void): Promise<void> {
    await this.follow();
    const mayClose = this.destroyed || this.mayClose();
    answer(mayClose);
    if (mayClose) this.markClosed();
  }

  show(): void {
    this.visible = true;
    if (this.state === 'minimized') this.restore();
  }
  hide(): void {
    this.visible = false;
    this.minimize();
  }
  focus(): void {
    this.page.focus();
  }
  blur(): void {}

  /** True when nobody holds the close back. */
  mayClose(): boolean {
    let held = false;
    const event: Preventable = {
      prevent: () => {
        held = true;
      },
    };
    this.emit('close', event);
    return !held;
  }
  close(): void {
    if (!this.destroyed && this.mayClose()) this.destroy();
  }
  destroy(): void {
    if (this.destroyed) return;
    void this.page.session.then((session) => session.ask('Target.closeTarget')).catch(() => {});
    this.markClosed();
  }
  markClosed(): void {
    if (this.destroyed) return;
    this.destroyed = true;
    this.focused = false;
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
    this.setState(flag ? 'fullscreen' : 'normal');
  }
  setAlwaysOnTop(): void {}
  getBounds = (): Bounds => ({ ...this.bounds });
  setBounds(bounds: Partial<Bounds>): void {
    const { x, y, width, height } = { ...this.bounds, ...bounds };
    this.place({ left: x, top: y, width, height });
  }
  isDestroyed = (): boolean => this.destroyed;
  isVisible = (): boolean => this.visible;
  isMinimized = (): boolean => this.state === 'minimized';
  isMaximized = (): boolean => this.state === 'maximized';
  isFullScreen = (): boolean => this.state === 'fullscreen';
  isFocused = (): boolean => this.focused;
}
