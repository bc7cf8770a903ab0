import type { Listener, PageConnection } from '../bridge';
import type { ArgsOf, ChangeNames, RequestNames, ResultOf } from '../channel';
import type { Channels, Events } from '../channels';

type EventArgs<Name> = Name extends keyof Events ? ArgsOf<Events[Name]> : never[];
type EventListener<Name> = (event: { channel: string }, ...args: EventArgs<Name>) => void;

type CallArgs<Name> = Name extends RequestNames<Channels> ? ArgsOf<Channels[Name]> : unknown[];
type CallResult<Name> = Name extends RequestNames<Channels> ? ResultOf<Channels[Name]> : unknown;

/** Any channel by its name. Each event has one listener here, which takes the place of all earlier ones. */
export function ipcMembers(connection: PageConnection) {
  const added = new Map<string, { listener: unknown; forward: Listener }>();
  return {
    on<Name extends string>(channel: Name, listener: EventListener<Name>): void {
      const forward = ((...args: EventArgs<Name>) => listener({ channel }, ...args)) as Listener;
      connection.removeAll(channel);
      connection.on(channel, forward);
      added.set(channel, { listener, forward });
    },
    removeListener<Name extends string>(channel: Name, listener: EventListener<Name>): void {
      const entry = added.get(channel);
      if (entry?.listener !== listener) return;
      connection.off(channel, entry.forward);
      added.delete(channel);
    },
    invoke: <Name extends string>(channel: Name, ...args: CallArgs<Name>) =>
      connection.invoke(channel, args) as Promise<CallResult<Name>>,
  };
}

type IpcMembers = ReturnType<typeof ipcMembers>;
export type ReadingIpc = Omit<IpcMembers, 'invoke'> & {
  invoke<Name extends string>(
    channel: Name extends ChangeNames<Channels> ? never : Name,
    ...args: CallArgs<Name>
  ): Promise<CallResult<Name>>;
};

/** Like `on` above, but beside the listeners that are there. */
export const listenBeside =
  (connection: PageConnection) =>
  <Name extends string>(channel: Name, listener: EventListener<Name>): (() => void) => {
    const forward = ((...args: EventArgs<Name>) => listener({ channel }, ...args)) as Listener;
    connection.on(channel, forward);
    return () => connection.off(channel, forward);
  };
