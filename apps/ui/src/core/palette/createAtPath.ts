/*
 * Turns a typed path into a file or folder of the project. The path is parsed before the bridge is
 * called, so one that is refused throws with nothing created. A file is then revealed and opened,
 * and the result tells whether its tab shows; a folder gives true once it is created.
 */
import { bridgeTo } from '../bridge';
import { cacheKeys } from '../cache/cacheKeys';
import { refresh } from '../cache/refresh';
import { rememberPlace } from '../focus/rememberPlace';
import { useRevealStore } from '../sidebar/useRevealStore';
import { openFileInMainTab } from '../tabs/openFileInMainTab';
import { parseTypedPath } from './typedPath';
import type { CreatedKind } from './usePaletteStore';

/** Creates what was typed, with the folders above it, and opens it if it is a file. False when that doesn't show. */
export async function createAtPath(
  project: string | null,
  text: string,
  kind: CreatedKind,
): Promise<boolean> {
  if (!project) throw new Error('Open a project first.');
  const place = rememberPlace();
  const { folders, name } = parseTypedPath(text, kind);
  const parent = [project, ...folders].join('/');
  const { createDirectory, createPelm, create } = bridgeTo({ project }).files;
  let isShown = true;
  if (kind === 'folder') await createDirectory(parent, name);
  else {
    const { path } = await (kind === 'pelm' ? createPelm : create)(parent, name);
    useRevealStore.getState().requestReveal(path);
    isShown = await openFileInMainTab(path, { place });
  }
  // Runs even if the tab didn't show, as the file exists by then. Nobody waits for it.
  void refresh(cacheKeys.fileTree(), cacheKeys.subfolders());
  return isShown;
}
