import { mkdirSync } from 'node:fs';
import { homedir, tmpdir } from 'node:os';
import { join } from 'node:path';
import { Emitter } from '../emitter';
import type { Preventable, Shell, ShellAppEvents } from '../index';
import { builtFolder, developmentServer } from './pageSources';
import { userDataFolder } from './userDataFolder';
import { WindowRegistry } from './WindowRegistry';

export interface ChromiumShellOptions {
  version: string;
  isPackaged: boolean;
  /** The built page; `PELMOR_PAGE_SERVER` names the server that builds it while developing. */
  pageFolder: string;
  /** Where shipped files lie. */
  resources: string;
}

const notYet = (): never => {
  throw new Error("This isn't available yet.");
};

export function createChromiumShell(options: ChromiumShellOptions): Shell {
  const { PELMOR_PAGE_SERVER, PELMOR_HEADLESS, PELMOR_DEBUG_PORT } = process.env;
  const userData = userDataFolder();
  mkdirSync(userData, { recursive: true, mode: 0o700 });
  const events = new Emitter<ShellAppEvents>();
  const windows = new WindowRegistry(
    PELMOR_PAGE_SERVER ? developmentServer(PELMOR_PAGE_SERVER) : builtFolder(options.pageFolder),
    { profile: join(userData, 'browser'), headless: Boolean(PELMOR_HEADLESS), debugPort: PELMOR_DEBUG_PORT },
  );
  windows.on('pageCreated', (page) => events.emit('pageCreated', page));
  windows.on('allWindowsClosed', () => events.emit('allWindowsClosed'));

  const quit = () => {
    let held = false;
    const event: Preventable = {
      prevent: () => {
        held = true;
      },
    };
    events.emit('quitRequested', event);
    if (!held) void windows.close().finally(() => process.exit(0));
  };

  return {
    app: {
      name: 'Pelmor',
      version: options.version,
      isPackaged: options.isPackaged,
      platform: process.platform as 'linux',
      arch: process.arch,
      argv: process.argv,
      execPath: process.execPath,
      scriptArg: options.isPackaged ? null : (process.argv[1] ?? null),
      paths: {
        userData,
        logs: join(userData, 'logs'),
        temp: tmpdir(),
        home: homedir(),
        resources: options.resources,
      },
      on: (name, listener) => events.on(name, listener),
      lock: async () => true,
      quit,
      relaunch: notYet,
      exit: (code) => process.exit(code),
      bringToFront: () => windows.focused()?.focus(),
      registerProtocol: () => {},
      metrics: async () => [],
    },
    windows,
    ipc: windows.ipc,
    menus: { setApplicationMenu: () => {}, popup: async () => {} },
    dialogs: { message: notYet, open: notYet, save: notYet },
    system: {
      openExternal: notYet,
      trashItem: notYet,
      showItemInFolder: notYet,
      writeClipboardText: notYet,
      runElevated: notYet,
    },
    secrets: { protect: notYet, reveal: notYet },
  };
}
