import type {
  ArgsOf,
  CallScope,
  ChangeChannel,
  ChannelGroup,
  MessageNames,
  RequestNames,
  ResultOf,
} from '@pelmor/contract';
import type { IpcEvent } from '@pelmor/shell';
import { shell } from '../shell';
import { holdCalls } from './holdCalls';
import { trackActivity } from './ipcActivityTracker';

type AnswerOf<C> = C extends { kind: 'request' } ? ResultOf<C> | Promise<ResultOf<C>> : unknown;

/** Of a call that changes something in a project. */
export interface ChangeEvent extends IpcEvent {
  readonly scope: CallScope;
}
type EventOf<C> = C extends ChangeChannel ? ChangeEvent : IpcEvent;

// One mapped type: with an intersection the compiler gives the second and later arguments wrong types.
type Handlers<Group> = {
  [Name in RequestNames<Group> | MessageNames<Group>]: (
    event: EventOf<Group[Name]>,
    ...args: ArgsOf<Group[Name]>
  ) => AnswerOf<Group[Name]>;
};

type AnyHandler = (...args: unknown[]) => unknown;

/** Without its scope, a late change would be made in whatever project shows by then. */
const requireScope =
  (channel: string, handler: AnyHandler): AnyHandler =>
  (event, ...args) => {
    if ((event as IpcEvent).scope) return handler(event, ...args);
    throw new Error(`"${channel}" changes a project, and the call doesn't say which.`);
  };

/** Answers a whole group of channels; one that is missing does not compile. */
export function registerChannels<Group extends ChannelGroup>(
  group: Group,
  handlers: NoInfer<Handlers<Group>>,
): void {
  for (const [channel, given] of Object.entries(handlers) as [string, AnyHandler][]) {
    const declared = group[channel];
    const handler = declared && 'changes' in declared ? requireScope(channel, given) : given;
    if (declared?.kind === 'message') shell.ipc.on(channel, handler);
    else shell.ipc.handle(channel, trackActivity(channel, holdCalls(channel, handler)));
  }
}
