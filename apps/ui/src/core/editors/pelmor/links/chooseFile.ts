import type { ChosenFile, FileFilters } from '@pelmor/sdk/ui';
import { bridge } from '../../../bridge';
import { fileName, relativePath } from '../../../helpers/paths';
import { cachedProject } from '../../../project/useAppState';

/** Asks for a file. One in the project gets a relative path, which holds in every copy of the project. */
export async function chooseFile(filters?: FileFilters): Promise<ChosenFile | null> {
  const project = cachedProject();
  const defaultPath = project ?? undefined;
  const [path] = await bridge.dialog.openFile({ properties: ['openFile'], filters, defaultPath });
  if (!path) return null;
  const inProject = relativePath(project, path);
  return { filePath: inProject ?? path, filename: fileName(path), isExternal: inProject === undefined };
}
