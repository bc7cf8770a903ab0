import type { PanelTab } from '@pelmor/contract';
import { withSlashes } from '../file-system/paths';

const INHERITED = '.pelmor-inherited.pelm';

/** A folder's inherited settings are named after the folder, since all such files have one name. */
export function getTabTitle({ source, title }: Pick<PanelTab, 'source' | 'title'>): string {
  const parts = source ? withSlashes(source).split('/') : [];
  if (parts.length < 2 || parts.pop() !== INHERITED) return title;
  const folder = parts.pop();
  return folder ? `${folder} — inherited` : 'inherited';
}
