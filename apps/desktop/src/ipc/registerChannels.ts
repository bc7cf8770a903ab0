import type { ArgsOf, ChannelGroup, MessageNames, RequestNames, ResultOf } from '@pelmor/contract';
import type { IpcEvent } from '@pelmor/shell';
import { trackActivity } from '../log/ipcActivityTracker';
import { shell } from '../shell';

type AnswerOf<C> = C extends { kind: 'request' } ? ResultOf<C> | Promise<ResultOf<C>> : unknown;

// One mapped type: with an intersection the compiler gives the second and later arguments wrong types.
type Handlers<Group> = {
  [Name in RequestNames<Group> | MessageNames<Group>]: (
    event: IpcEvent,
    ...args: ArgsOf<Group[Name]>
  ) => AnswerOf<Group[Name]>;
};

/** Answers a whole group of channels; one that is missing does not compile. */
export function registerChannels<Group extends ChannelGroup>(
  group: Group,
  handlers: Handlers<NoInfer<Group>>,
): void {
  for (const [channel, handler] of Object.entries(handlers) as [string, (...args: unknown[]) => unknown][]) {
    if (group[channel]?.kind === 'message') shell.ipc.on(channel, handler);
    else shell.ipc.handle(channel, trackActivity(channel, handler));
  }
}

/** For a group whose feature isn't built yet: every request says so, and nothing pretends. */
export function registerUnavailable(group: ChannelGroup, feature: string): void {
  for (const [channel, { kind }] of Object.entries(group)) {
    if (kind !== 'request') continue;
    shell.ipc.handle(channel, () => {
      throw new Error(`${feature} isn't available in this version yet.`);
    });
  }
}
