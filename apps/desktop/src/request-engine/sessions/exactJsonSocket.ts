import { parseExactJson, stringifyExactJson } from '@pelmor/engine';
import { WebSocket } from 'ws';
import { keepPace } from './keepPace';

/** Stand for a subscription's own variables until its message is sent. */
export const PLACEHOLDER = { [crypto.randomUUID()]: 0 };

/**
 * Sockets for the subscription library, whose own JSON would round long whole numbers. `lastData` gives the data of the
 * message that came last as JSON, if that would have happened to it.
 */
export function exactJsonSocket(variables: object) {
  let received = '';
  class ExactJsonSocket extends WebSocket {
    constructor(address: string | URL, protocols?: string | string[]) {
      super(address, protocols);
      // Before the library's own listener.
      this.on('message', (bytes) => {
        received = String(bytes);
        keepPace(this);
      });
    }

    override send(message: string): void {
      super.send(message.replace(JSON.stringify(PLACEHOLDER), () => stringifyExactJson(variables)));
    }
  }
  const lastData = () =>
    /\d{16}/.test(received)
      ? stringifyExactJson((parseExactJson(received) as { payload: { data: unknown } }).payload.data)
      : undefined;
  return { ExactJsonSocket, lastData };
}
