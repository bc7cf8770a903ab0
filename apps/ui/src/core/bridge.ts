import type { Bridge } from '@pelmor/contract';

/** The way to the core; set once, before anything renders. */
export let bridge: Bridge;

export function provideBridge(connected: Bridge): void {
  bridge = connected;
  // For plugins and the console.
  window.bridge = connected;
}
