import { bridge } from '../../../bridge';
import { rememberPlace } from '../../../focus/rememberPlace';
import { fileName } from '../../../helpers/paths';
import { cachedProject } from '../../../project/useAppState';
import { openFileWhereItLies } from '../../../tabs/openFileInMainTab';

export interface FileLinkAttrs {
  /** Relative to the project, or absolute for an external file. */
  filePath: string | null;
  filename?: string | null;
  isExternal?: boolean;
}

/** The name in the document's text, which need not have one. */
export const fileLinkName = ({ filename, filePath }: FileLinkAttrs): string =>
  String(filename || fileName(String(filePath ?? '')));

/** The absolute path of a link's file; nothing for a link into the project while none is open. */
export async function resolveFileLinkPath({
  filePath,
  isExternal,
}: FileLinkAttrs): Promise<string | undefined> {
  if (!filePath) return undefined;
  if (isExternal) return String(filePath);
  const project = cachedProject();
  return project ? bridge.utils.pathJoin(project, String(filePath)) : undefined;
}

/** Shows the file of a link in a tab. */
export async function openFileLink(link: FileLinkAttrs, name: string): Promise<void> {
  const place = rememberPlace();
  const path = await resolveFileLinkPath(link);
  if (path) await openFileWhereItLies(path, place, name);
}
