/*
 * Holds the categories of the extension list and filters records by them. Each entry of
 * `categories` pairs a label and an icon with a test, and `visibleRecords` runs the chosen test
 * together with the text search.
 */
import { type CoreUpdateInfo, type ExtensionRecord, isInstalled } from '@pelmor/contract';
import { CircleArrowUp, CircleCheck, LayoutGrid, type LucideIcon, ShieldCheck, Users } from 'lucide-react';
import { isBehind } from '../isBehind';

interface Category {
  label: string;
  icon: LucideIcon;
  /**
   * The filter looks only at whether the answer is truthy, so a test may return a version string
   * in place of a boolean.
   */
  shows(record: ExtensionRecord, info?: CoreUpdateInfo): unknown;
}

export type CategoryId = 'all' | 'core' | 'community' | 'installed' | 'updates';

export const categories: Record<CategoryId, Category> = {
  all: { label: 'All Extensions', icon: LayoutGrid, shows: () => true },
  core: { label: 'Core', icon: ShieldCheck, shows: ({ type }) => type === 'core' },
  community: { label: 'Community', icon: Users, shows: ({ type }) => type === 'community' },
  installed: { label: 'Installed', icon: CircleCheck, shows: isInstalled },
  updates: {
    label: 'Updates',
    icon: CircleArrowUp,
    // A core plugin is judged by the last update check, a community plugin by the version noted on
    // its own record.
    shows: (record, info) => (record.type === 'core' ? isBehind(record, info) : record.latestVersion),
  },
};

export function visibleRecords(
  list: ExtensionRecord[],
  category: CategoryId,
  search: string,
  updateInfo: Record<string, CoreUpdateInfo>,
): ExtensionRecord[] {
  const term = search.trim().toLowerCase();
  return list.filter((record) => {
    const { id, type, name, description, author, repo, installedPath } = record;
    // Comes before the category test, so a community record with neither a repository nor an
    // installed copy is hidden even under "All Extensions".
    if (type === 'community' && !repo && !installedPath) return false;
    if (!categories[category].shows(record, updateInfo[id])) return false;
    // Missing fields are dropped before the join. An empty term is found in every string, so a
    // blank search filters nothing out.
    return [name, description, author, id].filter(Boolean).join(' ').toLowerCase().includes(term);
  });
}
