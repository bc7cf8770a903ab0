import type { Bridge } from '@pelmor/contract';

declare global {
  interface Window {
    /** Here for plugins and the console; our own code imports `bridge`. */
    bridge?: Bridge;
  }
}

/** The way to the core; set once, before anything renders. */
export let bridge: Bridge;

export function provideBridge(connected: Bridge): void {
  bridge = connected;
  window.bridge = connected;
}
