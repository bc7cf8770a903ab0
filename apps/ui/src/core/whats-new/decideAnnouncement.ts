/*
 * Works out from the stored settings, the running version and the release list what to announce
 * and what to store, and leaves the storing to its caller. An update with something to announce
 * saves nothing yet, so it is announced at each start until the caller stores the version on
 * acknowledgement.
 */
import type { WhatsNewRelease } from './whatsNewReleases';

/** The keys of the settings' `ui` section. */
export type WhatsNewState = { last_seen_version?: string; show_whats_new_after_update?: boolean };

/**
 * Turns "2.10.0-beta.1" into "2.10.0", so betas and the final release count as one version.
 */
export const stripPrereleaseSuffix = (version: string): string => version.replace(/-.*/s, '');

/** Negative when `a` is lower. "2.4.0-beta.2" reads as 2.4.0.2, and so is higher than "2.4.0". */
export function compareVersions(a: string, b: string): number {
  // `parseInt` stops at the first non-digit: "2.4.0-beta.2" splits into 2, 4, "0-beta" and 2,
  // giving 2, 4, 0, 2. A part without leading digits counts as 0.
  const numbers = (version: string) => version.split('.').map((part) => Number.parseInt(part, 10) || 0);
  const [left, right] = [numbers(a), numbers(b)];
  for (let index = 0; index < Math.max(left.length, right.length); index++) {
    // Missing parts count as 0, so "3.0" equals "3.0.0".
    const difference = (left[index] ?? 0) - (right[index] ?? 0);
    if (difference) return difference;
  }
  return 0;
}

/** What a start announces, and what it saves right away. */
export function decideAnnouncement(
  { last_seen_version: lastSeen, show_whats_new_after_update: isForced }: WhatsNewState,
  baseVersion: string,
  releases: WhatsNewRelease[],
): { announced: WhatsNewRelease[]; save?: WhatsNewState } {
  const hasEntries = ({ whatsnew }: WhatsNewRelease) => whatsnew.length > 0;
  // Comes before the version check, so the flag announces the newest release even when it was
  // already seen. It is cleared right away and works once.
  if (isForced === true) {
    return {
      announced: releases.slice(0, 1).filter(hasEntries),
      save: { show_whats_new_after_update: false },
    };
  }
  if (lastSeen === baseVersion) return { announced: [] };
  // Without a stored version this is a fresh install: nothing is announced, and the current
  // version is saved as the starting point.
  const announced = lastSeen
    ? releases.filter(
        (release) => hasEntries(release) && compareVersions(release.version, String(lastSeen)) > 0,
      )
    : [];
  return announced.length > 0 ? { announced } : { announced, save: { last_seen_version: baseVersion } };
}
