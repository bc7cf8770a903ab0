import { bridge } from '../bridge';
import { refresh } from '../cache/refresh';
import {
  type CoreEventName,
  type CoreEventPayload,
  coreEvents,
  type Reaction,
  type Reactions,
} from './coreEvents';

type Handler = (payload: never) => void;
const handlers = new Map<CoreEventName, Set<Handler>>();

/** For code outside components; these use `useCoreEvent`. */
export function onCoreEvent<Name extends CoreEventName>(
  name: Name,
  handler: (payload: CoreEventPayload<Name>) => void,
): () => void {
  const subscribed = handlers.get(name) ?? new Set();
  handlers.set(name, subscribed.add(handler));
  return () => subscribed.delete(handler);
}

function relay(name: CoreEventName, payload: unknown): void {
  for (const handler of [...(handlers.get(name) ?? [])]) {
    try {
      handler(payload as never);
    } catch (failure) {
      console.error(`A handler of ${name} failed:`, failure);
    }
  }
}

/** Answers one event as one row says. */
function reactTo<Name extends CoreEventName>(name: Name, reaction: Reaction<Name>) {
  let burst: CoreEventPayload<Name>[] = [];
  let timer: ReturnType<typeof setTimeout> | undefined;

  const readAgain = () => {
    const payloads = burst;
    burst = [];
    const { refreshes = [] } = reaction;
    void refresh(...(typeof refreshes === 'function' ? payloads.flatMap(refreshes) : refreshes));
    if (reaction.relayed === 'whenSettled') for (const payload of payloads) relay(name, payload);
  };

  return (payload: CoreEventPayload<Name>) => {
    reaction.before?.(payload ?? ({} as CoreEventPayload<Name>));
    if (reaction.relayed === 'atOnce') relay(name, payload ?? {});
    burst.push(payload ?? ({} as CoreEventPayload<Name>));
    clearTimeout(timer);
    if (reaction.settle) timer = setTimeout(readAgain, reaction.settle);
    else readAgain();
  };
}

/** The page's one subscription to these events; at boot, before anything else listens. */
export function relayCoreEvents(ofFeatures: Reactions[] = []): void {
  const rows = [coreEvents, ...ofFeatures].flatMap((table) => Object.entries(table));
  for (const name of new Set(rows.map(([name]) => name as CoreEventName))) {
    const reactions = rows
      .filter(([named]) => named === name)
      .map(([, row]) => row as Reaction<CoreEventName>);
    // However many features ask for an event, its handlers hear it once.
    const relaying = reactions.find(({ relayed }) => relayed);
    const listeners = reactions.map((row) =>
      reactTo(name, row === relaying ? row : { ...row, relayed: undefined }),
    );
    bridge.ipc.on(name, (_event, ...[payload]) => {
      for (const listener of listeners) listener(payload);
    });
  }
}
