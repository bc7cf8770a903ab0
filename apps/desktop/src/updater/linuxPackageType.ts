/*
 * Tells which Linux package suits this system, and holds each type's label and file extension.
 */
import { readFile } from 'node:fs/promises';

/** By their keys in the feed. */
export const PACKAGE_TYPES = {
  appimage: { label: 'AppImage', extension: 'AppImage' },
  deb: { label: 'DEB', extension: 'deb' },
  rpm: { label: 'RPM', extension: 'rpm' },
};

export type LinuxPackageType = keyof typeof PACKAGE_TYPES;

export async function detectLinuxPackageType(): Promise<LinuxPackageType> {
  if (process.env.APPIMAGE) return 'appimage';
  const system = await readFile('/etc/os-release', 'utf8').catch(() => '');
  // ID_LIKE covers derivatives: ID_LIKE="ubuntu debian" gives deb. An unreadable file gives rpm.
  return /^ID(_LIKE)?=.*(ubuntu|debian)/im.test(system) ? 'deb' : 'rpm';
}
