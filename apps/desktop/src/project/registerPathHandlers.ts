import { dirname, isAbsolute, join, relative, resolve, sep } from 'node:path';
import { pathChannels } from '@pelmor/contract';
import { pathExists } from '../disk/pathExists';
import { registerChannels } from '../ipc/registerChannels';

/** The nearest folder above a file that is a project. */
export async function findProjectRoot(filePath: string): Promise<string | null> {
  if (!filePath) return null;
  for (let folder = dirname(filePath); ; folder = dirname(folder)) {
    const isProject = await pathExists(join(folder, '.pelmor'));
    if (isProject) return folder;
    if (dirname(folder) === folder) return null;
  }
}

export function registerPathHandlers(): void {
  registerChannels(pathChannels, {
    'path:toRelative': (_event, from, to) => relative(from, to).split(sep).join('/'),
    'path:toAbsolute': (_event, base, path) => (!path || isAbsolute(path) ? path : resolve(base, path)),
    'path:findProjectRoot': (_event, filePath) => findProjectRoot(filePath),
  });
}
