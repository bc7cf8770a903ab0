import {
  type Bridge,
  type CallScope,
  createBridge,
  type PageConnection,
  type ReadingBridge,
  withScope,
} from '@pelmor/contract';

/**
 * The way to the core; set once, before anything renders. What changes a project is missing here, since a late call
 * would reach the project that shows by then: `boundBridge` has it.
 */
export let bridge: ReadingBridge;

/** The way to the core for calls that mean the same, however late they go out. */
export let bridgeTo: (scope: CallScope) => Bridge;

/** `shown` is what a call means that doesn't say so. */
export function provideBridge(connection: PageConnection, shown?: () => CallScope | undefined): void {
  const whole = createBridge(shown ? withScope(connection, shown) : connection);
  bridge = whole;
  bridgeTo = (scope) => createBridge(withScope(connection, () => scope));
  // For plugins and the console.
  window.bridge = whole;
}
