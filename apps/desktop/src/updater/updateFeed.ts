// The feed has one `latest.json` for each release channel:
// { "version": "1.2.0", "deb": <address>, "rpm": …, "appimage": …, "sha256": { "deb": <hexadecimal digest>, … } }
import { type ReleaseChannel, serverAddresses } from '@pelmor/contract';
import { isRecord } from '@pelmor/engine';
import { fetchHttps, HttpStatusError } from '@pelmor/engine/node/download';
import { gt, valid } from 'semver';
import { getInstallCode } from '../activity/installCode';
import { userAgent } from '../activity/userAgent';
import { messageOf } from '../log/appLogger';
import { getUserSettings, updateUserSettings } from '../settings/userSettings';
import { shell } from '../shell';
import type { LinuxPackageType } from './linuxPackageType';
import { writeUpdaterLog } from './updaterLog';

export interface Release {
  version: string;
  /** Null when the release has no package of this type. */
  packageOf(type: LinuxPackageType): UpdatePackage | null;
}

export interface UpdatePackage {
  type: LinuxPackageType;
  address: string;
  /** Empty when the feed has none. */
  sha256: string;
}

/**
 * Set once a main check has reached the feed, so updatedFrom() gives null for the rest of this run
 * even when the setting can't be saved.
 */
let hasRecordedCheck = false;

const feedAddress = (channel: ReleaseChannel) =>
  `${serverAddresses().updates}/api/download/${channel === 'early-access' ? 'beta' : 'stable'}/linux/latest.json`;

export const userAgentHeader = () => ({ 'User-Agent': userAgent(':') });

/** The version before this one, until the feed has been told of it. */
function updatedFrom(): string | null {
  // With 1.1.0 saved and 1.2.0 running, the result is 1.1.0. It is null when the saved version is
  // the same, higher, missing or malformed.
  const last = valid(getUserSettings().updates.last_run_version);
  return !hasRecordedCheck && last && gt(shell.app.version, last) ? last : null;
}

async function buildUpdateHeaders(channel: ReleaseChannel, kind: 'main' | 'cross') {
  // An explicit false withholds the code, and it isn't even fetched then; a missing setting lets
  // it through.
  const installCode = getUserSettings().activity?.install_code !== false && (await getInstallCode());
  // The cross check leaves this out, since it doesn't call recordUpdateCheck() and would report
  // the same update again and again.
  const from = kind === 'main' && updatedFrom();
  return {
    ...userAgentHeader(),
    'X-Pelmor-Channel': channel,
    'X-Pelmor-Check': kind,
    ...(from && { 'X-Pelmor-Updated-From': from }),
    ...(installCode && { 'X-Pelmor-Install': installCode }),
  };
}

async function recordUpdateCheck(): Promise<void> {
  const { version } = shell.app;
  hasRecordedCheck = true;
  if (getUserSettings().updates.last_run_version === version) return;
  await updateUserSettings({ updates: { last_run_version: version } }).catch((failure) =>
    writeUpdaterLog('WARN', `Could not save last_run_version: ${messageOf(failure)}`),
  );
}

function parseRelease(body: Buffer, channel: ReleaseChannel): Release {
  let feed: unknown;
  try {
    feed = JSON.parse(body.toString());
  } catch {
    throw new Error("The update feed's answer is not valid JSON.");
  }
  // Whatever stands beside version and sha256 is taken as an address by package type. An answer
  // that is no object becomes an empty one and fails at the version check below.
  const { version, sha256, ...addresses } = isRecord(feed) ? feed : ({} as Record<string, unknown>);
  if (typeof version !== 'string' || !valid(version))
    throw new Error('The update feed names no valid version.');
  return {
    version,
    packageOf(type) {
      const [address, digest] = [addresses[type], isRecord(sha256) && sha256[type]];
      // An address may be relative to the feed: "app.deb" in the stable feed becomes
      // /api/download/stable/linux/app.deb on the update server. One that can't be resolved counts
      // as no package.
      if (!address || typeof address !== 'string' || !URL.canParse(address, feedAddress(channel)))
        return null;
      return {
        type,
        address: new URL(address, feedAddress(channel)).href,
        sha256: typeof digest === 'string' ? digest.toLowerCase() : '',
      };
    },
  };
}

function describeFailure(failure: unknown): never {
  throw new Error(
    failure instanceof HttpStatusError
      ? `The update feed answered with status ${failure.status}.`
      : `The update feed could not be read: ${messageOf(failure)}`,
  );
}

/** The main check, which the feed counts. */
export async function checkFeed(channel: ReleaseChannel): Promise<Release> {
  // Has to come before recordUpdateCheck(), after which updatedFrom() gives null; the same goes
  // for the headers.
  const from = updatedFrom();
  if (from) writeUpdaterLog('INFO', `Updated from v${from} to v${shell.app.version}`);
  const headers = await buildUpdateHeaders(channel, 'main');
  const body = await fetchHttps(feedAddress(channel), { headers, redirects: 0 }).catch(async (failure) => {
    // A failure with a status below 400, such as 302, still counts as a check. After a 404 or a
    // lost connection nothing is recorded, so the next check reports the earlier version again.
    if (failure instanceof HttpStatusError && failure.status < 400) await recordUpdateCheck();
    return describeFailure(failure);
  });
  // Recorded before parsing, so an answer that turns out to be malformed counts too.
  await recordUpdateCheck();
  return parseRelease(body, channel);
}

/** A read that tells the feed nothing about this installation. */
export async function readFeed(channel: ReleaseChannel): Promise<Release> {
  const options = { headers: userAgentHeader(), redirects: 0 };
  return parseRelease(await fetchHttps(feedAddress(channel), options).catch(describeFailure), channel);
}

export async function checkOtherFeed(running: ReleaseChannel, other: ReleaseChannel): Promise<Release> {
  const headers = await buildUpdateHeaders(running, 'cross');
  // The headers name the running channel, while package addresses are resolved against the other
  // one. Failures go out unworded, as checkCrossChannelUpdate() drops them.
  return parseRelease(await fetchHttps(feedAddress(other), { headers, redirects: 1 }), other);
}
