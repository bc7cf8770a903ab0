import { existsSync, lstatSync, readlinkSync } from 'node:fs';
import { dirname, join, resolve } from 'node:path';
import { launcherName } from '@pelmor/engine/node/agents';
import { shell } from '../shell';

export const cliLauncherPath = (): string =>
  join(shell.app.paths.resources, 'bin', launcherName(shell.app.platform));

/** Tests name a folder of their own. Windows has no link. */
export const cliLinkPath = (): string => join(process.env.PELMOR_LINK_FOLDER || '/usr/local/bin', 'pelmor');

/** The Linux package brings `/usr/bin/pelmor`, and takes it away again. */
export const cliComesWithPackage = (): boolean => shell.app.isPackaged && shell.app.platform === 'linux';

const IN_BUNDLE = '/Pelmor.app/Contents/Resources/bin/pelmor';
const IN_CLONE = '/apps/desktop/bin/pelmor';

/** What is at the link's path: `stale` is a link to a launcher that is gone, or to that of another clone. */
export function inspectCliLink(): 'none' | 'installed' | 'stale' | 'foreign' {
  const link = cliLinkPath();
  const found = lstatSync(link, { throwIfNoEntry: false });
  if (!found) return 'none';
  if (!found.isSymbolicLink()) return 'foreign';
  const target = resolve(dirname(link), readlinkSync(link));
  if (target === cliLauncherPath() || target.endsWith(IN_BUNDLE))
    return existsSync(link) ? 'installed' : 'stale';
  return target.endsWith(IN_CLONE) ? 'stale' : 'foreign';
}
