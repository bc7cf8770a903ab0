import type { PanelTab } from '@pelmor/contract';
import { INHERITED_CONFIG_FILE_NAME, inheritedConfigTitle } from '../helpers/inheritedConfig';
import { fileName, withSlashes } from '../helpers/paths';

/** A folder's inherited settings are named after the folder, since all such files have one name. */
export function getTabTitle({ source, title }: Pick<PanelTab, 'source' | 'title'>): string {
  if (!source || fileName(source) !== INHERITED_CONFIG_FILE_NAME) return title;
  const parts = withSlashes(source).split('/');
  return parts.length < 2 ? title : inheritedConfigTitle(parts.slice(0, -1).join('/'));
}
