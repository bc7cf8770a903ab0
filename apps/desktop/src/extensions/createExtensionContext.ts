/*
 * Builds the object through which a plugin's core part reaches the application, together with the
 * `release` that takes it back. Channels and variable providers are registered under the plugin's
 * id, which is how `release` finds them again. The members for menus, protocols, files, processes
 * and storage are inert: they can be called, do nothing and give empty or failing answers.
 */
import { readLiteral } from '@pelmor/engine';
import type { MainProcessExtensionContext } from '@pelmor/sdk';
import type { IpcEvent } from '@pelmor/shell';
import { isWebAddress } from '../app/registerAppChannels';
import { replaceVariables } from '../environment/replaceVariables';
import { variableProviders } from '../environment/variableProviders';
import { shell } from '../shell';
import { projectOf } from '../windows/projectOf';
import { windowManager } from '../windows/windowManager';

const nothing = () => {};
const nothingLater = async () => undefined;

/** Null also while the window still reads its state. */
function projectMeantBy(sender?: IpcEvent): string | null {
  const id = windowManager.idOfSender(sender);
  const isReady = windowManager.getAllWindows().some((open) => open.id === id && open.state);
  return isReady ? projectOf(sender) : null;
}

/** The context of a plugin's core part. `release` removes all that it registered, and refuses anything further. */
export function createExtensionContext(id: string): {
  context: MainProcessExtensionContext;
  release(): void;
} {
  const registeredChannels = new Set<string>();
  // The id keeps plugins apart: `ping` of the plugin `mine` becomes `ext:mine:ping`, so another
  // plugin can have a `ping` as well.
  const fullName = (channel: string) => `ext:${id}:${channel}`;
  let isReleased = false;
  // An `onload` that was given up on may still go on, and would take the channels of the next load.
  const refuseWhenReleased = () => {
    if (isReleased) throw new Error(`The plugin "${id}" isn't loaded any more.`);
  };

  const context: MainProcessExtensionContext = {
    ipc: {
      handle(channel, handler) {
        refuseWhenReleased();
        // If this throws, the channel isn't noted below, and `release` won't remove a handler that
        // this context didn't add.
        shell.ipc.handle(fullName(channel), handler);
        registeredChannels.add(fullName(channel));
      },
      removeHandler(channel) {
        // `delete` is true only for a channel registered through this context, so a plugin can't
        // remove a handler of anyone else by this call.
        if (registeredChannels.delete(fullName(channel))) shell.ipc.removeHandler(fullName(channel));
      },
      send(channel, ...values) {
        for (const { page } of shell.windows.all())
          if (!page.isDestroyed()) page.send(fullName(channel), ...values);
      },
    },
    shell: {
      async openExternal(address) {
        // The address may come from a document, and a file's address would start a program.
        if (!isWebAddress(address)) throw new Error('Only http, https and mailto addresses can be opened.');
        await shell.system.openExternal(address);
      },
    },
    env: {
      async replaceVariables(text, project) {
        const event = typeof project === 'string' ? undefined : (project as IpcEvent | undefined);
        // A string is the project's root itself; anything else is taken as the event of the asking
        // window, whose project is looked up.
        const root = typeof project === 'string' ? project : projectMeantBy(event);
        // Without a project the text goes back unchanged, its placeholders included.
        return root ? readLiteral(await replaceVariables(text, root, null, event)) : text;
      },
      registerVariableProvider(namespace, resolve) {
        refuseWhenReleased();
        return variableProviders.register(id, namespace, resolve);
      },
    },
    project: { getActive: async (sender) => projectMeantBy(sender as IpcEvent | undefined) },
    menu: { registerMenuItem: nothing, updateMenuItem: nothing, removeMenuItem: nothing },
    protocol: { registerProtocol: nothing, unregisterProtocol: nothing },
    fs: {
      // Gives back a function, so that a plugin can call it to stop watching.
      watch: () => nothing,
      readFile: async () => '',
      writeFile: nothingLater,
      exists: async () => false,
    },
    process: { spawn: async () => ({ stdout: '', stderr: '', exitCode: 1 }), exec: async () => '' },
    storage: {
      get: nothingLater,
      set: nothingLater,
      delete: nothingLater,
      clear: nothingLater,
      keys: async () => [],
    },
    metadata: { name: id, version: '0.0.0' },
  };

  function release(): void {
    // Set before the removal: from here on, code of the plugin that still runs gets an error when
    // it registers something.
    isReleased = true;
    // The set holds full names already, so no prefix is added here.
    for (const channel of registeredChannels) shell.ipc.removeHandler(channel);
    registeredChannels.clear();
    variableProviders.unregisterExtension(id);
  }
  return { context, release };
}
