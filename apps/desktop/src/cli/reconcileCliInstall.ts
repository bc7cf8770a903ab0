/*
 * Compares the running version with the one recorded at installation and, if it is newer, installs
 * the link again.
 */
import { getUserSettings, updateUserSettings } from '../settings/userSettings';
import { shell } from '../shell';
import { inspectCliLink } from './cliPaths';
import { installCli } from './installCli';

/** Renews the link after an upgrade, and asks only once for each version. */
export async function reconcileCliInstall(): Promise<void> {
  const { isPackaged, platform, version } = shell.app;
  if (!isPackaged || platform === 'win32' || ['none', 'foreign'].includes(inspectCliLink())) return;
  const { installedVersion, declinedVersion } = getUserSettings().cli;
  // A link without a recorded version takes the current one as its starting point, without a
  // prompt.
  if (!installedVersion) {
    await updateUserSettings({ cli: { installedVersion: version } });
    return;
  }
  if (version === installedVersion || version === declinedVersion) return;
  const { gt, valid } = await import('semver');
  if (!valid(version) || !valid(installedVersion) || !gt(version, installedVersion)) return;
  // A failure of any kind, not just a cancelled prompt, silences this version.
  if (!(await installCli()).success) await updateUserSettings({ cli: { declinedVersion: version } });
}
