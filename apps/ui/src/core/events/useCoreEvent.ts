import { useEffect, useRef } from 'react';
import type { CoreEventName, CoreEventPayload } from './coreEvents';
import { onCoreEvent } from './relayCoreEvents';

/** Calls the newest handler with every relayed event of the core, while the component is mounted. */
export function useCoreEvent<Name extends CoreEventName>(
  name: Name,
  handler: (payload: CoreEventPayload<Name>) => void,
): void {
  const newest = useRef(handler);
  useEffect(() => {
    newest.current = handler;
  });
  useEffect(() => onCoreEvent(name, (payload) => newest.current(payload)), [name]);
}
