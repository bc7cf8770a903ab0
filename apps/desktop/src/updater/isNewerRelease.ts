import { gt, gte, parse } from 'semver';

/** A prerelease is offered the stable release of its major and minor version, even a lower one. */
export function isNewerRelease(candidate: string, current: string): boolean {
  const [offered, running] = [parse(candidate), parse(current)];
  if (!offered || !running) return false;
  if (gt(offered, running)) return true;
  const leavesPrerelease = running.prerelease.length > 0 && offered.prerelease.length === 0;
  return leavesPrerelease && gte(offered, `${running.major}.${running.minor}.0`);
}
