/*
 * Looks for updates, on schedule or at the user's request, and offers what it finds. Both ways go
 * through findUpdate() and offerUpdate(), which hands over to installUpdate() when the user
 * agrees. A scheduled failure goes to the log and the updater state, while a manual one is shown
 * as a toast too. Beside them runs a hint about the other release channel, which changes neither
 * the updater state nor the result.
 */
import { type ReleaseChannel, type ResultOf, serverAddresses, type updaterChannels } from '@pelmor/contract';
import { gt } from 'semver';
import { messageOf } from '../log/appLogger';
import { shell } from '../shell';
import { awaitsRestart, installUpdate, restartForUpdate } from './installUpdate';
import { isNewerRelease } from './isNewerRelease';
import { detectLinuxPackageType, type LinuxPackageType, PACKAGE_TYPES } from './linuxPackageType';
import { checkFeed, checkOtherFeed, type Release, readFeed } from './updateFeed';
import { clearUpdaterLog, writeUpdaterLog } from './updaterLog';
import { frontWindow, showBusyToast, showDialog, showToast } from './updaterMessages';
import { isBusy, isTransferring, setUpdaterState } from './updaterState';

type CheckResult = ResultOf<(typeof updaterChannels)['app:checkForUpdates']>;

const PASSWORD_HINT = '\nYou may be prompted for your password.';

/** Without it, a night away from the desk would leave a dialog for every hour. */
let isOffering = false;
/**
 * Kept in memory, so the same version may be hinted at again after a new start.
 */
let lastCrossChannelVersion = '';

export async function checkOnSchedule(channel: ReleaseChannel): Promise<void> {
  if (isBusy() || isOffering || awaitsRestart()) return;
  void checkCrossChannelUpdate(channel);
  // recordFailure() returns nothing, so a failed check leads to no offer.
  const release = await findUpdate(channel).catch(recordFailure);
  if (release) await offerUpdate(release, channel, 'scheduled');
}

export async function checkForUpdatesNow(channel: ReleaseChannel): Promise<CheckResult> {
  if (!shell.app.isPackaged || !serverAddresses().updates) {
    const reason = shell.app.isPackaged
      ? 'This build has no update feed. Get new versions where you got this one.'
      : 'Updates are only available in production builds. You are currently running a development build.';
    showToast('info', 'Updates Not Available', reason);
    return { available: false };
  }
  if (isBusy()) {
    showBusyToast();
    return { available: false, inProgress: true };
  }
  // What is left to do is the restart, so the feed isn't asked again.
  if (awaitsRestart()) {
    void restartForUpdate();
    return { available: false };
  }
  try {
    if (!(await findUpdate(channel))) {
      showToast('info', 'No Updates Available', `You're running the latest version! (${shell.app.version})`);
      return { available: false };
    }
    // The offer is built from a second read, which carries just the user agent header and so isn't
    // another main check for the feed.
    const release = await readFeed(channel);
    // Not awaited, so the caller gets its result while the dialog is still open.
    void offerUpdate(release, channel, 'manual');
    return { available: true, version: release.version };
  } catch (failure) {
    recordFailure(failure);
    showToast('error', 'Update Error', messageOf(failure));
    return { available: false };
  } finally {
    void checkCrossChannelUpdate(channel);
  }
}

/** Null when the running version is the latest. */
async function findUpdate(channel: ReleaseChannel): Promise<Release | null> {
  const { version, platform, arch } = shell.app;
  // The log starts anew here, so it tells of the latest check and of the installation that may
  // follow.
  clearUpdaterLog();
  writeUpdaterLog('INFO', `Checking for update — app version: ${version}, platform: ${platform}/${arch}`);
  setUpdaterState('checking');
  // If this throws, the state stays at 'checking' until the caller's recordFailure() sets it to
  // 'error'.
  const release = await checkFeed(channel);
  const isNewer = isNewerRelease(release.version, version);
  writeUpdaterLog('INFO', isNewer ? `Update available: v${release.version}` : 'No update available');
  // The check ends here. An open offer has no updater state; `isOffering` stands for it.
  setUpdaterState('idle');
  return isNewer ? release : null;
}

function recordFailure(failure: unknown): void {
  writeUpdaterLog('ERROR', `Update error: ${messageOf(failure)}`);
  setUpdaterState('error');
}

/** The dialog for each kind of check; `release` reads "(1.2.0) (Early Access)". */
const OFFERS = {
  scheduled: (release: string, type: LinuxPackageType) => ({
    isUnasked: true,
    buttons: ['Download', 'Later'],
    title: 'Pelmor Update Available',
    message: `A new version ${release} of Pelmor is available.`,
    detail: `You are running version ${shell.app.version}.\n\nClick "Download" to get the latest ${
      type === 'appimage' ? 'AppImage.' : `${PACKAGE_TYPES[type].label} package.${PASSWORD_HINT}`
    }`,
  }),
  manual: (release: string, type: LinuxPackageType) => ({
    buttons: ['Download & Install', 'Later'],
    title: 'Update Available',
    message: `A new version ${release} is available!`,
    detail: `You are currently running version ${shell.app.version}.\n\nClick "Download & Install" to update ${
      type === 'appimage' ? 'your AppImage.' : `now.${PASSWORD_HINT}`
    }`,
  }),
};

async function offerUpdate(release: Release, channel: ReleaseChannel, check: keyof typeof OFFERS) {
  const type = await detectLinuxPackageType();
  // Null when the feed has no usable address for this type. A scheduled check then leaves a line
  // in the log, and a manual one shows a toast as well.
  const update = release.packageOf(type);
  if (!update) {
    writeUpdaterLog('WARN', `Update not available for package type: ${type}`);
    if (check === 'manual')
      showToast('warning', 'Update Error', `Update not available for ${PACKAGE_TYPES[type].label} format.`);
    return;
  }
  // Tested after the await above and set before the next one, so two checks that overlap can't
  // both open a dialog. The later one brings the open dialog's application to the front.
  if (isOffering) return shell.app.bringToFront();
  const name = `(${release.version})${channel === 'early-access' ? ' (Early Access)' : ''}`;
  isOffering = true;
  const isWanted = await showDialog(OFFERS[check](name, type)).finally(() => {
    isOffering = false;
  });
  if (isWanted) await installUpdate(update);
}

/** Offers the other release channel when it is ahead, once for each version. Its failures concern nobody. */
async function checkCrossChannelUpdate(channel: ReleaseChannel): Promise<void> {
  if (isTransferring()) return;
  const targetChannel = channel === 'stable' ? 'early-access' : 'stable';
  // A failed read ends as an empty object, whose missing version stops the hint on the next line.
  const { version } = (await checkOtherFeed(channel, targetChannel).catch(() => null)) ?? {};
  // Plain order counts here, unlike in isNewerRelease(): with 2.5.0 running, 2.5.1-beta.1 is
  // hinted at, but with 2.5.1-beta.1 running, the stable 2.5.0 is not.
  if (!version || !gt(version, shell.app.version) || version === lastCrossChannelVersion) return;
  lastCrossChannelVersion = version;
  writeUpdaterLog(
    'INFO',
    `Cross-channel hint: ${targetChannel} has v${version} (current: ${shell.app.version})`,
  );
  frontWindow()?.page.send('toast:channelSwitch', { version, targetChannel });
}
