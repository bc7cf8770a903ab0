// A channel is a value, so that the bridge and the core see the same list, and carries its types,
// so that both sides are checked against them.

type AnyFunction = (...args: never[]) => unknown;

/** The page asks, the core answers. */
export interface RequestChannel<Call extends AnyFunction = AnyFunction> {
  readonly kind: 'request';
  readonly call?: Call;
}

/** A request that changes something in a project. It is refused unless it comes with its `CallScope`. */
export interface ChangeChannel<Call extends AnyFunction = AnyFunction> extends RequestChannel<Call> {
  readonly changes: true;
}

/** The page tells, nobody answers. */
export interface MessageChannel<Args extends unknown[] = unknown[]> {
  readonly kind: 'message';
  readonly args?: Args;
}

/** The core tells the pages that listen. */
export interface PushedChannel<Args extends unknown[] = unknown[]> {
  readonly kind: 'pushed';
  readonly args?: Args;
}

export type Channel = RequestChannel | MessageChannel | PushedChannel;
export type ChannelGroup = Record<string, Channel>;

export const request = <Call extends AnyFunction>(): RequestChannel<Call> => ({ kind: 'request' });
export const change = <Call extends AnyFunction>(): ChangeChannel<Call> => ({
  kind: 'request',
  changes: true,
});
export const message = <Args extends unknown[] = []>(): MessageChannel<Args> => ({ kind: 'message' });
export const pushed = <Args extends unknown[] = []>(): PushedChannel<Args> => ({ kind: 'pushed' });

export type ArgsOf<C> =
  C extends RequestChannel<infer Call>
    ? Parameters<Call>
    : C extends MessageChannel<infer Args>
      ? Args
      : C extends PushedChannel<infer Args>
        ? Args
        : never;

export type ResultOf<C> = C extends RequestChannel<infer Call> ? Awaited<ReturnType<Call>> : unknown;

type NamesOfKind<Group, Kind extends Channel['kind']> = {
  [Name in keyof Group]: Group[Name] extends { kind: Kind } ? Name : never;
}[keyof Group] &
  string;

export type ChangeNames<Group> = {
  [Name in keyof Group]: Group[Name] extends ChangeChannel ? Name : never;
}[keyof Group];
export type RequestNames<Group> = NamesOfKind<Group, 'request'>;
export type MessageNames<Group> = NamesOfKind<Group, 'message'>;
export type PushedNames<Group> = NamesOfKind<Group, 'pushed'>;
