import type { ArgsOf, ChangeNames, MessageNames, PushedNames, RequestNames, ResultOf } from './channel';
import type { ChannelFamilies, Channels, Events } from './channels';
import type { CallScope } from './records/callScope';

/** What carries the calls: a socket in the page, a direct line in tests. */
export interface PageConnection {
  readonly platform: string;
  invoke(channel: string, args: unknown[], scope?: CallScope): Promise<unknown>;
  send(channel: string, args: unknown[], scope?: CallScope): void;
  on(channel: string, listener: Listener): void;
  off(channel: string, listener: Listener): void;
  removeAll(channel: string): void;
  pathForFile(file: unknown): string;
}
export type Listener = (...args: never[]) => void;

/** The same line, whose calls carry what `scopeOf` gives at the moment of the call. */
export const withScope = (
  connection: PageConnection,
  scopeOf: () => CallScope | undefined,
): PageConnection => ({
  ...connection,
  invoke: (channel, args) => connection.invoke(channel, args, scopeOf()),
  send: (channel, args) => connection.send(channel, args, scopeOf()),
});

/** One member of the bridge, before it is connected. */
export type Member<Value> = (connection: PageConnection) => Value;

/** Marks the members that `Reading` leaves out; only the compiler sees it. */
export interface Changing {
  readonly changes: true;
}

type Ask<Name extends keyof Channels, Args extends unknown[] = ArgsOf<Channels[Name]>> = Member<
  (...args: Args) => Promise<ResultOf<Channels[Name]>>
> &
  (Name extends ChangeNames<Channels> ? Changing : unknown);

/** A request. `pack` turns the member's arguments into the channel's, where they differ. */
export function ask<Name extends RequestNames<Channels>, Args extends unknown[] = ArgsOf<Channels[Name]>>(
  channel: Name,
  pack?: (...args: Args) => ArgsOf<Channels[Name]>,
): Ask<Name, Args> {
  const member =
    (connection: PageConnection) =>
    (...args: Args) =>
      connection.invoke(channel, pack ? pack(...args) : args);
  return member as Ask<Name, Args>;
}

/** Requests whose channel is the prefix and the member's name. */
export function askAll<Prefix extends string, Names extends string>(
  prefix: Prefix,
  ...names: (`${Prefix}${Names}` extends RequestNames<Channels> ? Names : never)[]
): { [Name in Names]: Ask<`${Prefix}${Name}` & keyof Channels> } {
  const members = names.map((name) => [name, ask(`${prefix}${name}` as RequestNames<Channels>)]);
  return Object.fromEntries(members);
}

/** A one-way message. */
export function send<Name extends MessageNames<Channels>, Args extends unknown[] = ArgsOf<Channels[Name]>>(
  channel: Name,
  pack?: (...args: Args) => ArgsOf<Channels[Name]>,
): Member<(...args: Args) => void> {
  return (connection) =>
    (...args) =>
      connection.send(channel, pack ? pack(...args) : args);
}

/** A one-way message on a channel that ends with an id. */
export function sendById<Prefix extends MessageNames<ChannelFamilies>>(
  prefix: Prefix,
): Member<(id: string, ...args: ArgsOf<ChannelFamilies[Prefix]>) => void> {
  return (connection) =>
    (id, ...args) =>
      connection.send(prefix + id, args);
}

type EventName = keyof Events & string;

/** A subscription; the member gives back what ends it. */
export function subscribe<Name extends EventName, Args extends unknown[] = ArgsOf<Events[Name]>>(
  channel: Name,
  unpack?: (...args: ArgsOf<Events[Name]>) => Args,
): Member<(listener: (...args: Args) => void) => () => void> {
  return (connection) => (listener) => {
    const forward = unpack
      ? (...args: ArgsOf<Events[Name]>) => listener(...unpack(...args))
      : (...args: Args) => listener(...args);
    connection.on(channel, forward as Listener);
    return () => connection.off(channel, forward as Listener);
  };
}

/** A subscription to a session's own channel. Ending it ends all of that session's in this page. */
export function subscribeById<Prefix extends PushedNames<ChannelFamilies>>(
  prefix: Prefix,
): Member<(id: string, listener: (...args: ArgsOf<ChannelFamilies[Prefix]>) => void) => () => void> {
  return (connection) => (id, listener) => {
    connection.on(prefix + id, listener as Listener);
    return () => connection.removeAll(prefix + id);
  };
}

type Table = { [name: string]: Member<unknown> | Table };
export type Connected<Entry> =
  Entry extends Member<infer Value> ? Value : { [Name in keyof Entry]: Connected<Entry[Name]> };

/** What `connect` gives, without what changes a project. */
export type Reading<Entry> =
  Entry extends Member<infer Value>
    ? Value
    : { [Name in keyof Entry as Entry[Name] extends Changing ? never : Name]: Reading<Entry[Name]> };

export function connect<Entry extends Table>(table: Entry, connection: PageConnection): Connected<Entry> {
  const entries = Object.entries(table).map(([name, entry]) => [
    name,
    typeof entry === 'function' ? entry(connection) : connect(entry, connection),
  ]);
  return Object.fromEntries(entries);
}
