/*
 * Assembles the shell that draws its windows in a Chromium browser. A writable data folder comes
 * first, because the last look, the profile, the recent folders and the secrets all take their
 * place from it. Then the page's source is chosen, wrapped with further scripts and the dialog
 * page, and handed to the window registry, on which the app, menus, dialogs and clipboard are
 * built.
 */
import { accessSync, constants, mkdirSync } from 'node:fs';
import { join } from 'node:path';
import type { Shell } from '../index';
import { userDataFolder } from '../userDataFolder.mjs';
import { type AppOptions, ChromiumApp } from './ChromiumApp';
import { Dialogs } from './Dialogs';
import { LastAppearance } from './LastAppearance';
import { Menus } from './Menus';
import { builtFolder, developmentServer, withDialogPage, withScriptFolder } from './pageSources';
import { profileFolder } from './profileFolder';
import { Questions } from './Questions';
import { Secrets } from './Secrets';
import { createSystem } from './system';
import { WindowRegistry } from './WindowRegistry';

export interface ChromiumShellOptions extends AppOptions {
  /** The built page; `PELMOR_PAGE_SERVER` names the server that builds it while developing. */
  pageFolder: string;
  /** The built script of the windows that hold nothing but a question. */
  dialogScript: string;
  /** Further scripts that the page imports, and the path below which it finds them. */
  scripts?: { path: string; folder: string };
}

function openUserData(): string {
  const folder = userDataFolder();
  try {
    // With `recursive`, a folder that already exists is no error and keeps its mode, so its rights
    // still have to be checked below.
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    accessSync(folder, constants.W_OK | constants.X_OK);
    return folder;
  } catch (failure) {
    const reason = (failure as Error).message;
    throw new Error(
      `Pelmor keeps settings and drafts in ${folder}, and can't write there (${reason}). PELMOR_USER_DATA names another folder.`,
    );
  }
}

export async function createChromiumShell(options: ChromiumShellOptions): Promise<Shell> {
  const { PELMOR_PAGE_SERVER, PELMOR_HEADLESS, PELMOR_DEBUG_PORT } = process.env;
  const userData = openUserData();

  const appearance = new LastAppearance(join(userData, 'last-look.json'));
  const page = PELMOR_PAGE_SERVER
    ? developmentServer(PELMOR_PAGE_SERVER)
    : builtFolder(options.pageFolder, () => appearance.style);
  const { scripts } = options;
  const pageWithScripts = scripts ? withScriptFolder(page, scripts.path, scripts.folder) : page;
  const windows = new WindowRegistry(withDialogPage(pageWithScripts, options.dialogScript), {
    profile: profileFolder(userData),
    headless: Boolean(PELMOR_HEADLESS),
    debugPort: PELMOR_DEBUG_PORT,
    appearance,
  });
  const app = new ChromiumApp(userData, options, windows);
  // Copying goes through a window's page, so it does nothing while no window is open.
  const system = createSystem((text) => windows.copy(text));
  const openOutside = (url: string) => void system.openExternal(url).catch(() => {});
  windows.onMessage('openExternal', (_window, url) => openOutside(String(url)));
  // An address that a page wants in a new window goes to the system as well, and a failure to open
  // it is dropped.
  windows.on('opensWindow', openOutside);
  const questions = new Questions(windows);
  // Only the first instance starts a browser ahead of time. This isn't awaited: the window opens
  // while the caller goes on, and the first `windows.create` waits for it and takes it over.
  if (await app.isFirst()) windows.prepare();

  return {
    app,
    windows,
    ipc: windows.ipc,
    menus: new Menus(windows, questions, () => app.quit()),
    dialogs: new Dialogs(windows, questions, join(userData, 'recent-folders.json')),
    system,
    secrets: new Secrets(userData),
  };
}
