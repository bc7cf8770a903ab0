import type { PluginEvents } from '@pelmor/sdk/ui';

type Handler<Name extends keyof PluginEvents> = (payload: PluginEvents[Name]) => void;

const handlers: { [Name in keyof PluginEvents]?: Set<Handler<Name>> } = {};

export function subscribePluginEvent<Name extends keyof PluginEvents>(
  name: Name,
  handler: Handler<Name>,
): () => void {
  const subscribed: Set<Handler<Name>> = handlers[name] ?? new Set();
  Object.assign(handlers, { [name]: subscribed.add(handler) });
  return () => subscribed.delete(handler);
}

/** Tells every subscriber in the order they came; a failing one doesn't keep the rest from hearing it. */
export function emitPluginEvent<Name extends keyof PluginEvents>(
  name: Name,
  payload: PluginEvents[Name],
): void {
  for (const handler of [...(handlers[name] ?? [])]) {
    try {
      handler(payload);
    } catch (failure) {
      console.error(`[PluginEvents] Error in "${name}" handler:`, failure);
    }
  }
}
