import type { MainProcessPluginFactory } from '@pelmor/sdk';
import type { Authorization, AuthorizationAnswer } from '../shared/authorization';
import { waitForCode } from './waitForCode';

interface Wait {
  port: string | undefined;
  controller: AbortController;
  ended: Promise<AuthorizationAnswer>;
}

const plugin: MainProcessPluginFactory = ({ ipc, shell }) => {
  const waits = new Map<string, Wait>();
  const stop = (wait: Wait | undefined, reason: string) => {
    wait?.controller.abort(new Error(reason));
    return wait?.ended;
  };

  function authorize(_event: object, authorization: Authorization): Promise<AuthorizationAnswer> {
    const { id, callbackUrl } = authorization;
    const port = URL.parse(callbackUrl)?.port;
    // One whose window was closed would hold the port for minutes.
    const earlier = [...waits.values()].filter((wait) => wait.port === port);
    const controller = new AbortController();
    const ended = Promise.all(
      earlier.map((wait) => stop(wait, 'Another sign-in took over the callback_url.')),
    )
      .then(() =>
        waitForCode(authorization, {
          openBrowser: (address) => shell.openExternal(address),
          signal: controller.signal,
        }),
      )
      .then(
        (code) => ({ code }),
        ({ message }: Error) => ({ problem: message }),
      )
      .finally(() => waits.delete(id));
    waits.set(id, { port, controller, ended });
    return ended;
  }

  return {
    onload() {
      ipc.handle('authorize', authorize);
      ipc.handle('cancel', async (_event, id: string) => void (await stop(waits.get(id), 'Cancelled.')));
    },
    onunload: () => Promise.all([...waits.values()].map((wait) => stop(wait, 'The plugin was unloaded.'))),
  };
};

export default plugin;
