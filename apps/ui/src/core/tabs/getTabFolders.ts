/*
 * Groups the tabs that have a source by title, then labels those in a group of several files with
 * a path ending just long enough to set the group's folders apart.
 */
import type { PanelTab } from '@pelmor/contract';
import { parentFolder, withSlashes } from '../helpers/paths';
import { getTabTitle } from './getTabTitle';

type NamedTab = Pick<PanelTab, 'id' | 'source' | 'title'>;

/** For files of the same name: by tab id, as much of their folders' paths as tells them apart. */
export function getTabFolders(tabs: NamedTab[]): Map<string, string> {
  const byTitle = new Map<string, Map<string, string[]>>();
  for (const tab of tabs) {
    if (!tab.source) continue;
    const folders = byTitle.get(getTabTitle(tab)) ?? new Map<string, string[]>();
    // Keyed by source, so two tabs on one file count once and get no label.
    folders.set(tab.source, parentFolder(withSlashes(tab.source)).split('/'));
    byTitle.set(getTabTitle(tab), folders);
  }
  const found = new Map<string, string>();
  for (const tab of tabs) {
    const folders = byTitle.get(getTabTitle(tab));
    const own = folders?.get(tab.source ?? '');
    if (!own || !folders || folders.size === 1) continue;
    const ends = (length: number) => [...folders.values()].map((parts) => parts.slice(-length).join('/'));
    let length = 1;
    // For /p/a/x and /p/b/x one part gives x twice, so two are taken: a/x and b/x. The bound ends
    // the loop at this tab's whole path.
    while (length < own.length && new Set(ends(length)).size < folders.size) length++;
    found.set(tab.id, own.slice(-length).join('/'));
  }
  return found;
}
