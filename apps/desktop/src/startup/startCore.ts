/*
 * Starts the core in a fixed order: the shell is provided, the lock is taken, early listeners are
 * set, settings and extensions are loaded, channels are registered, and only then windows open.
 * What the start was asked to open comes from its arguments and from `openFile` events, and later
 * starts reach this same process through `secondLaunch`. Work that no window needs begins last and
 * isn't awaited.
 */
import type { Shell } from '@pelmor/shell';
import { maybeRecomposeSkills } from '../agents/installAgentSkills';
import { refreshApplicationMenu } from '../app/applicationMenu';
import { reconcileCliInstall } from '../cli/reconcileCliInstall';
import { extensionManager } from '../extensions/extensionManager';
import { seedBundledCorePlugins } from '../extensions/install/seedBundledCorePlugins';
import { loadMainProcessExtensions } from '../extensions/mainProcessExtensions';
import { installIpcActivityTracking } from '../ipc/ipcActivityTracker';
import { appLogger, messageOf } from '../log/appLogger';
import { registerAllChannels } from '../registerAllChannels';
import { getUserSettings, loadUserSettings } from '../settings/userSettings';
import { provideShell, shell } from '../shell';
import { installQuitGuard } from '../windows/quitGuard';
import { getRestoreMode } from '../windows/restoreFlag';
import { keepInFront, loadAllWindows, loadWindowsAfterCrash } from '../windows/restoreWindows';
import { windowManager } from '../windows/windowManager';
import { isDeepLink, openDeepLink, registerDeepLinkHandlers } from './deepLinks';
import { getLaunchArgs, installOpenFileHandler, openLaunchPaths } from './launchPaths';

/** From nothing to the first windows. False when another instance has taken over. */
export async function startCore(provided: Shell): Promise<boolean> {
  const start = Date.now();
  provideShell(provided);
  // Console output needs both an unpackaged application and a non-empty PELMOR_LOG.
  appLogger.printsToConsole = !shell.app.isPackaged && Boolean(process.env.PELMOR_LOG);

  const args = getLaunchArgs();
  // The arguments go along with the lock, in the shape that the `secondLaunch` listener below
  // reads from its data. Without the lock nothing further is set up here.
  if (!(await shell.app.lock({ args }))) return false;

  installIpcActivityTracking();
  // Set before the first long wait, so that documents named while settings and extensions load are
  // kept.
  const askedToOpen = queueOpenedFiles();
  shell.app.registerProtocol('pelmor');
  installQuitGuard();
  followWindows();

  appLogger.info('system', 'STARTUP: app:ready fired — registering IPC handlers', { t: start });
  // The restore setting is read further down, so the settings must be there before the windows
  // are.
  await Promise.all([loadUserSettings(), extensionManager.load()]);
  registerAllChannels();
  await refreshApplicationMenu();
  appLogger.info('system', 'STARTUP: all IPC handlers registered — creating windows');
  // Only now can another window be opened.
  shell.app.on('secondLaunch', (_argv, workingFolder, data) => {
    openSecondLaunch((data as { args?: string[] } | null)?.args ?? [], workingFolder).catch((failure) =>
      appLogger.error('system', 'A second start could not be served', {}, failure),
    );
  });
  registerDeepLinkHandlers();

  const mode = getRestoreMode(getUserSettings().startup.restore_windows);
  const paths = [...args.filter((argument) => !isDeepLink(argument)), ...askedToOpen()];
  if (paths.length > 0) {
    await loadWindowsAfterCrash();
    await openLaunchPaths(paths);
    keepInFront(windowManager.lastFocused());
  } else await loadAllWindows(mode);
  // On macOS the application may go on without a window. Elsewhere it quits if none is open by
  // now, for example after the only folder asked for was refused.
  if (shell.app.platform === 'darwin') installOpenFileHandler();
  else if (shell.windows.all().length === 0) shell.app.quit();
  appLogger.perf('system', 'STARTUP: windows loaded', Date.now() - start, {
    note: 'total time from app:ready to first window visible — if >5000ms check FileWatcher:ready and initializeState phases',
  });
  // A link that started the application reaches its window like any later one.
  const link = args.find(isDeepLink);
  // The same platform limit as for links of further starts, which registerDeepLinkHandlers takes
  // from the arguments on Windows only.
  if (link && shell.app.platform === 'win32') await openDeepLink(link);

  afterStart();
  return true;
}

/** macOS names the documents to open before anything can show them. */
function queueOpenedFiles(): () => string[] {
  const queue: string[] = [];
  const release = shell.app.on('openFile', (path, event) => {
    event.prevent();
    queue.push(path);
  });
  return () => {
    release();
    return queue;
  };
}

/**
 * A start with nothing but a link has arguments but no paths, so it only focuses the last window;
 * the link itself is served by the deep link listener. Without any arguments, the saved windows
 * come back if none is open, and otherwise a new window is made.
 */
async function openSecondLaunch(args: string[], workingFolder: string): Promise<void> {
  const paths = args.filter((argument) => !isDeepLink(argument));
  if (paths.length > 0) await openLaunchPaths(paths, workingFolder);
  else if (args.length > 0) windowManager.lastFocused()?.focus();
  else if (shell.windows.all().length === 0) await loadAllWindows('all');
  else await windowManager.createWindow();
}

function followWindows(): void {
  shell.app.on('allWindowsClosed', () => {
    // On macOS the process stays, and the `reopen` event below brings the windows back.
    if (shell.app.platform !== 'darwin') shell.app.quit();
  });
  shell.app.on('reopen', () => {
    const windows = shell.windows.all();
    if (windows.length === 0) void loadAllWindows('all');
    // Windows that exist but are hidden are shown again; with none at all, this loop does nothing.
    for (const window of windows) if (!window.isVisible()) window.show();
  });
}

/** What no window waits for. */
function afterStart(): void {
  // One after the other: the bundled plugins are seeded before extensions are loaded into the main
  // process, and the skills follow both.
  void seedBundledCorePlugins()
    .then(() => loadMainProcessExtensions(extensionManager.extensions))
    .then(maybeRecomposeSkills);
  reconcileCliInstall().catch((failure) =>
    appLogger.warn('system', 'The link of the pelmor command could not be renewed', messageOf(failure)),
  );
}
