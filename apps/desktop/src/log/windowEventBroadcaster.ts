import { EventEmitter } from 'node:events';
import type { ArgsOf, Events, ToastPayload } from '@pelmor/contract';
import type { ShellWindow } from '@pelmor/shell';

/** Sends an event to the core's own listeners and to every open window. */
export class WindowEventBroadcaster extends EventEmitter {
  private windows: ShellWindow[] = [];
  private pendingWarnings: ToastPayload[] = [];

  registerWindow(window: ShellWindow): void {
    this.windows.push(window);
    for (const warning of this.pendingWarnings.splice(0)) window.page.send('toast:warning', warning);
  }

  /** What goes wrong before there is a window is shown in the first. */
  warn(warning: ToastPayload): void {
    if (this.windows.length === 0) this.pendingWarnings.push(warning);
    else this.emitEvent('toast:warning', warning);
  }

  unregisterWindow(window: ShellWindow): void {
    this.windows = this.windows.filter((registered) => registered !== window);
  }

  /** Whether a window hasn't taken in yet what it was sent. */
  isBehind(): boolean {
    return this.windows.some(({ page }) => !page.isDestroyed() && page.isBehind());
  }

  emitEvent<Name extends keyof Events & string>(channel: Name, ...payload: ArgsOf<Events[Name]>): void {
    this.emit(channel, ...payload);
    this.emitToOthers(null, channel, ...payload);
  }

  /** Sends to every window but the one that knows already. */
  emitToOthers<Name extends keyof Events & string>(
    knowing: ShellWindow | null,
    channel: Name,
    ...payload: ArgsOf<Events[Name]>
  ): void {
    for (const window of this.windows) {
      if (window === knowing || window.isDestroyed() || window.page.isDestroyed()) continue;
      window.page.send(channel, ...payload);
    }
  }
}

export const windowEventBroadcaster = new WindowEventBroadcaster();
windowEventBroadcaster.setMaxListeners(0);
