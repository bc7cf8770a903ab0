/*
 * Downloads an update, checks it against the feed's SHA-256 digest and then installs it through
 * pkexec or, for an AppImage, leaves it on the disk for the user to run. Module variables link
 * these steps to quitting: `downloadFolder` owns the temporary files until they are removed or
 * given up, and `installer` lets a quit wait for a running installation. After a deb or rpm
 * install, `isInstalled` stays set for the life of this process, and a restart follows.
 */
import { execFile } from 'node:child_process';
import { rmSync } from 'node:fs';
import { chmod, mkdtemp } from 'node:fs/promises';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { downloadToFile, HttpStatusError } from '@pelmor/engine/node/download';
import { messageOf } from '../log/appLogger';
import { shell } from '../shell';
import { beforeQuit, restartApplication } from '../windows/quitGuard';
import { saveUnsavedForPaths } from '../windows/unsavedTabs';
import { PACKAGE_TYPES } from './linuxPackageType';
import { type UpdatePackage, userAgentHeader } from './updateFeed';
import { writeUpdaterLog } from './updaterLog';
import { showBusyToast, showDialog, showToast } from './updaterMessages';
import { isBusy, setUpdaterState } from './updaterState';

const INSTALLERS = { deb: ['dpkg', '-i'], rpm: ['rpm', '-Uvh'] };
const SPEED_SAMPLE_MS = 500;

/**
 * Carries the title for the toast; other errors appear there as 'Download Error'.
 */
class UpdateError extends Error {
  constructor(
    readonly title: string,
    description: string,
  ) {
    super(description);
  }
}

let isInstalled = false;
let isQuitting = false;
let installer: Promise<unknown> | undefined;
/** Of the download that runs or is being installed. */
let downloadFolder: string | undefined;

// An installer that lost its output pipes would stop halfway through the application's files.
beforeQuit(async () => {
  isQuitting = true;
  await installer?.catch(() => {});
  removeDownload();
});

/** The new version is on the disk, and this process is still the old one. */
export const awaitsRestart = (): boolean => isInstalled;

export async function installUpdate(update: UpdatePackage): Promise<void> {
  // No await lies between this check and the change to 'downloading' in downloadVerified(), so a
  // second call can't slip in between.
  if (isBusy()) return showBusyToast();
  const { type } = update;
  let file: string;
  try {
    file = await downloadVerified(update);
    writeUpdaterLog('INFO', 'Update download complete — the SHA-256 digest matches');
    setUpdaterState('installing');
    await (type === 'appimage' ? keepAppImage(file) : runInstaller([...INSTALLERS[type], file]));
  } catch (failure) {
    const title = failure instanceof UpdateError ? failure.title : 'Download Error';
    writeUpdaterLog('ERROR', `${title}: ${messageOf(failure)}`);
    setUpdaterState('error');
    showToast('error', title, messageOf(failure));
    return;
  } finally {
    // Runs after success and failure alike. The AppImage survives because keepAppImage() has
    // cleared `downloadFolder` by then.
    removeDownload();
  }
  writeUpdaterLog('INFO', type === 'appimage' ? `AppImage saved at ${file}` : 'Update installed');
  setUpdaterState('ready');
  if (type === 'appimage') return showAppImage(file);
  // Reached for deb and rpm alone: an AppImage is a separate file, which the user starts.
  isInstalled = true;
  await restartForUpdate();
}

/**
 * Both installUpdate() and the quit handler call this, and the later call finds no folder. A
 * failed removal is logged and not tried again.
 */
function removeDownload(): void {
  try {
    if (downloadFolder) rmSync(downloadFolder, { recursive: true, force: true });
  } catch (failure) {
    writeUpdaterLog('WARN', `Could not remove ${downloadFolder}: ${messageOf(failure)}`);
  }
  downloadFolder = undefined;
}

const notVerified = (reason: string) =>
  new UpdateError(
    'Installation Failed',
    `The package could not be verified: ${reason}. Nothing was installed.`,
  );

async function downloadVerified({ type, address, sha256 }: UpdatePackage): Promise<string> {
  if (!sha256) throw notVerified('the update feed has no SHA-256 digest for it');
  const { label, extension } = PACKAGE_TYPES[type];
  writeUpdaterLog('INFO', `Downloading the ${label} package`);
  setUpdaterState('downloading', { percent: 0 });
  // Only its owner may enter it, so no other user can swap the package between this check and root's install.
  downloadFolder = await mkdtemp(join(shell.app.paths.temp, 'pelmor-update-'));
  const file = join(downloadFolder, `pelmor-latest.${extension}`);
  const options = { headers: userAgentHeader(), onProgress: progressReporter() };
  // Status failures get a title and text of their own; others, such as a lost connection, pass
  // through to the 'Download Error' toast.
  const digest = await downloadToFile(address, file, options).catch((failure) => {
    if (!(failure instanceof HttpStatusError)) throw failure;
    throw new UpdateError(
      'Update Download Failed',
      failure.message === 'Too many redirects'
        ? 'Too many redirects while downloading update.'
        : `Failed to download update: ${failure.status}`,
    );
  });
  if (digest !== sha256) throw notVerified("it doesn't match the digest in the update feed");
  return file;
}

function progressReporter(): (transferred: number, total: number) => void {
  let sample = { at: performance.now(), transferred: 0, bytesPerSecond: 0 };
  return (transferred, total) => {
    const at = performance.now();
    // The speed is measured over at least half a second, so it doesn't jump with each chunk. From
    // 2,000,000 to 3,500,000 bytes in 600 ms gives 2,500,000 bytes per second; before the first
    // sample it is 0.
    if (at - sample.at >= SPEED_SAMPLE_MS) {
      const bytesPerSecond = Math.round(((transferred - sample.transferred) * 1000) / (at - sample.at));
      sample = { at, transferred, bytesPerSecond };
    }
    // Without a total there is nothing to divide by, so the state keeps its last progress.
    if (total === 0) return;
    const percent = Math.round((transferred / total) * 100);
    setUpdaterState('downloading', { percent, bytesPerSecond: sample.bytesPerSecond, transferred, total });
  };
}

async function keepAppImage(file: string): Promise<void> {
  await chmod(file, 0o755).catch((failure) => {
    throw new UpdateError('Installation Failed', `Failed to make AppImage executable: ${messageOf(failure)}`);
  });
  // Gives up the folder, so that neither installUpdate() nor a quit deletes the file. After a
  // failed chmod it is still set, and the download is removed.
  downloadFolder = undefined;
}

async function showAppImage(file: string): Promise<void> {
  await showDialog({
    isUnasked: true,
    buttons: ['OK'],
    title: 'Update Downloaded',
    message: 'Pelmor AppImage has been downloaded.',
    detail: `The new version is saved at:\n${file}\n\nRun this file to use the updated version.`,
  });
  // The dialog may stay open while a new check or download begins, whose state must stand.
  if (!isBusy()) setUpdaterState('idle');
}

async function runInstaller(command: string[]): Promise<void> {
  // The installer removes this version's files, and with them all that is imported late. Saving environments needs this.
  await import('yaml');
  writeUpdaterLog('INFO', `Installing: pkexec ${command.join(' ')}`);
  installer = promisify(execFile)('pkexec', command);
  await installer.catch(({ code, stderr }: { code: unknown; stderr: string }) => {
    // ENOENT means that pkexec couldn't be started. A command that ran and failed has its exit
    // number as the code, and its stderr is added below the message.
    const message =
      code === 'ENOENT'
        ? 'pkexec, which asks for the password, is not installed.'
        : `Command failed: pkexec ${command.join(' ')}`;
    throw new UpdateError('Installation Failed', `${message}\n\n${stderr}`.trim());
  });
}

/** The user may stay for what couldn't be saved; the next manual check then comes here again. */
export async function restartForUpdate(): Promise<void> {
  // A quit that waited for the installer lets installUpdate() come this far, and then no dialog is
  // wanted.
  if (isQuitting) return;
  await showDialog({
    isUnasked: true,
    buttons: ['OK'],
    title: 'Update Complete',
    message: 'Pelmor has been successfully updated.',
    detail: 'The app will now restart to complete the update.',
  });
  // Quitting closes the dialog too, and must not be followed by a start.
  if (isQuitting) return;
  await saveUnsavedForPaths([]);
  // Without a true answer this process goes on, so the user is told to restart later.
  if (await restartApplication()) return;
  writeUpdaterLog('INFO', 'Restart postponed');
  showToast(
    'warning',
    'Restart Required',
    'The update is installed. Restart Pelmor once your work is saved.',
  );
}
