import { withSlashes } from './paths';

/** A folder's document whose settings hold for all documents below the folder. */
export const INHERITED_CONFIG_FILE_NAME = '.pelmor-inherited.pelm';

/** Since all such documents have one name, they are shown by the name of their folder. */
export function inheritedConfigTitle(folder: string): string {
  const name = withSlashes(folder).split('/').filter(Boolean).at(-1);
  return name ? `${name} — inherited` : 'inherited';
}

/** The name of the folder whose inherited document a path is; none for any other path. */
export function inheritedConfigFolderName(path: string): string | undefined {
  const [folder, name] = withSlashes(path).split('/').slice(-2);
  return name === INHERITED_CONFIG_FILE_NAME ? folder || undefined : undefined;
}
