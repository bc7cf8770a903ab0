import type { ArgsOf, ChannelGroup, MessageNames, RequestNames, ResultOf } from '@pelmor/contract';
import type { IpcEvent } from '@pelmor/shell';
import { trackActivity } from '../log/ipcActivityTracker';
import { shell } from '../shell';

type Handlers<Group> = {
  [Name in RequestNames<Group>]: (
    event: IpcEvent,
    ...args: ArgsOf<Group[Name]>
  ) => ResultOf<Group[Name]> | Promise<ResultOf<Group[Name]>>;
} & {
  [Name in MessageNames<Group>]: (event: IpcEvent, ...args: ArgsOf<Group[Name]>) => void;
};

/** Answers a whole group of channels; one that is missing does not compile. */
export function registerChannels<Group extends ChannelGroup>(group: Group, handlers: Handlers<Group>): void {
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
