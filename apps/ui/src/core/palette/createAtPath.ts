import { bridgeTo } from '../bridge';
import { cacheKeys } from '../cache/cacheKeys';
import { refresh } from '../cache/refresh';
import { useRevealStore } from '../sidebar/useRevealStore';
import { openFileInMainTab } from '../tabs/openFileInMainTab';
import { parseTypedPath } from './typedPath';
import type { CreatedKind } from './usePaletteStore';

/** Creates what was typed, with the folders above it, and opens it if it is a file. */
export async function createAtPath(project: string | null, text: string, kind: CreatedKind): Promise<void> {
  if (!project) throw new Error('Open a project first.');
  const { folders, name } = parseTypedPath(text, kind);
  const parent = [project, ...folders].join('/');
  const { createDirectory, createPelm, create } = bridgeTo({ project }).files;
  if (kind === 'folder') await createDirectory(parent, name);
  else {
    const { path } = await (kind === 'pelm' ? createPelm : create)(parent, name);
    useRevealStore.getState().requestReveal(path);
    await openFileInMainTab(path);
  }
  void refresh(cacheKeys.fileTree(), cacheKeys.subfolders());
}
