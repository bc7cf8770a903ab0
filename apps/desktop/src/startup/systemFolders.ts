/**
 * Decides whether a folder is refused as a project, by comparing normalized paths with fixed lists
 * and with the home folder. Nothing is read from disk.
 */
const SYSTEM_FOLDERS = [
  // macOS
  '/System',
  '/Library',
  '/private',
  '/cores',
  '/Volumes/Macintosh HD/System',
  '/Volumes/Macintosh HD/Library',
  // Linux and macOS
  '/bin',
  '/boot',
  '/dev',
  '/etc',
  '/lib',
  '/lib64',
  '/media',
  '/mnt',
  '/opt',
  '/proc',
  '/root',
  '/run',
  '/sbin',
  '/srv',
  '/sys',
  '/usr',
  '/var',
  // Windows
  'C:/Windows',
  'C:/Program Files',
  'C:/Program Files (x86)',
  'C:/ProgramData',
  'C:/$Recycle.Bin',
  'C:/System Volume Information',
];
const TOO_WIDE = ['/', '/Users', '/home', 'C:/Users'];

/**
 * The lookbehind spares a lone slash, so `/` stays, while `D:\` becomes `D:` and `/usr/` becomes
 * `/usr`.
 */
const withSlashes = (path: string) => path.replaceAll('\\', '/').replace(/(?<=.)\/+$/, '');

/** Folders so large or so delicate that opening them as a project can only be a mistake. */
export function isSystemFolder(
  path: string,
  home = process.env.HOME ?? process.env.USERPROFILE ?? '',
): boolean {
  const folder = withSlashes(path);
  const own = withSlashes(home);
  if (TOO_WIDE.includes(folder) || /^[a-z]:$/i.test(folder)) return true;
  if (own && own !== '/') {
    if (folder === own || folder === `${own}/Library`) return true;
    // Must come before the list: with the home `/root`, `/root/shop` is allowed although `/root`
    // is listed.
    if (folder.startsWith(`${own}/`)) return false;
  }
  // The added slash makes whole names match: `/usr/lib` is refused, `/usrdata` isn't.
  return SYSTEM_FOLDERS.some((system) => folder === system || folder.startsWith(`${system}/`));
}
