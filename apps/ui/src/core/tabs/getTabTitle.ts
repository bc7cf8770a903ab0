import type { PanelTab } from '@pelmor/contract';
import { INHERITED_CONFIG_FILE_NAME, inheritedConfigTitle } from '../helpers/inheritedConfig';
import { fileName, withSlashes } from '../helpers/paths';

/** A folder's inherited settings are named after the folder, since all such files have one name. */
export function getTabTitle({ source, title }: Pick<PanelTab, 'source' | 'title'>): string {
  if (!source || fileName(source) !== INHERITED_CONFIG_FILE_NAME) return title;
  const parts = withSlashes(source).split('/');
  return parts.length < 2 ? title : inheritedConfigTitle(parts.slice(0, -1).join('/'));
}

/** What a diff's title says of itself has no room in a tab: "a.pelm | main", "a.pelm | 1eb2d8c". */
export const shortTabTitle = (title: string): string =>
  title.replace(/ >>> working-directory$/, '').replace(/\b(\w+)\^ >>> \1$/, '$1');
