import type { ArgsOf, ChannelGroup, MessageNames, RequestNames, ResultOf } from '@pelmor/contract';
import type { IpcEvent } from '@pelmor/shell';
import { shell } from '../shell';
import { holdCalls } from './holdCalls';
import { trackActivity } from './ipcActivityTracker';

type AnswerOf<C> = C extends { kind: 'request' } ? ResultOf<C> | Promise<ResultOf<C>> : unknown;

// One mapped type: with an intersection the compiler gives the second and later arguments wrong types.
type Handlers<Group> = {
  [Name in RequestNames<Group> | MessageNames<Group>]: (
    event: IpcEvent,
    ...args: ArgsOf<Group[Name]>
  ) => AnswerOf<Group[Name]>;
};

type AnyHandler = (...args: unknown[]) => unknown;

/** Answers a whole group of channels; one that is missing does not compile. */
export function registerChannels<Group extends ChannelGroup>(
  group: Group,
  handlers: NoInfer<Handlers<Group>>,
): void {
  for (const [channel, handler] of Object.entries(handlers) as [string, AnyHandler][]) {
    if (group[channel]?.kind === 'message') shell.ipc.on(channel, handler);
    else shell.ipc.handle(channel, trackActivity(channel, holdCalls(channel, handler)));
  }
}
