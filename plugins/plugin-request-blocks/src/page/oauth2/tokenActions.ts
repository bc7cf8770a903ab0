import { messageOf, type OAuth2Credentials } from '@pelmor/sdk';
import { create } from 'zustand';
import { codeGrant, coreChannel } from './codeGrant';
import { bridge, TokenClient } from './TokenClient';
import { namesOfToken } from './tokens';

/** What a block says in place of its token's state. With `cancel` it is under way. */
export interface Activity {
  text: string;
  isProblem?: boolean;
  cancel?(): void;
}

/** By the block's uid. A view ends when its tab is left, and the wait for the browser goes on. */
export const useActivities = create<Record<string, Activity | undefined>>()(() => ({}));

export interface TokenBlock {
  uid: string;
  config: OAuth2Credentials;
  filePath?: string;
  /** Reads the variables that the block shows again. */
  refresh(): Promise<unknown>;
}

const show = (uid: string, activity?: Activity) => useActivities.setState({ [uid]: activity });

/** An earlier failure would hide the state of another token, such as that of another environment. */
export function clearFinished(uid: string): void {
  const activity = useActivities.getState()[uid];
  if (activity && !activity.cancel) show(uid);
}

export async function getToken({ uid, config, filePath, refresh }: TokenBlock): Promise<void> {
  const id = crypto.randomUUID();
  const controller = new AbortController();
  const { signal } = controller;
  const cancel = () => {
    controller.abort();
    bridge().request.cancel(id);
    void bridge().ipc.invoke(coreChannel('cancel'), id);
  };
  const usesBrowser = config.grantType === 'authorization_code';
  const asking = { text: 'Asking for a token…', cancel };
  try {
    show(uid, usesBrowser ? { text: 'Waiting for the browser…', cancel } : asking);
    const client = await TokenClient.open(config, filePath);
    const fields = usesBrowser ? await codeGrant(client, filePath, id, signal) : client.grantFields();
    signal.throwIfAborted();
    show(uid, asking);
    await client.request(fields, id);
    await refresh();
    show(uid);
  } catch (failure) {
    show(uid, signal.aborted ? { text: 'Cancelled' } : { text: messageOf(failure), isProblem: true });
  }
}

export async function forgetToken({ uid, config, refresh }: TokenBlock, owner: string): Promise<void> {
  const { variables } = bridge();
  try {
    const environment = await variables.getActiveEnvKey();
    // One that was got without an environment counts in all of them, and would take this one's place.
    for (const section of [environment, '']) {
      const stored = await variables.read(section);
      for (const name of namesOfToken(config.variablePrefix, owner, stored))
        await variables.deleteKey(name, section);
    }
    await refresh();
    show(uid);
  } catch (failure) {
    show(uid, { text: messageOf(failure), isProblem: true });
  }
}
